export * from './platform/http.browser.ts';
export * from './platform/proxyAgents.browser.ts';
export * from './platform/rsa.browser.ts';
export * from './platform/socket.browser.ts';
export * from './platform/files.browser.ts';
export * from './platform/outsideCode.browser.ts';
export * from './platform/compression.browser.ts';
