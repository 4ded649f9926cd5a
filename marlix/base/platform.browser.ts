export * from './platform/http.browser.ts';
export * from './platform/proxyAgents.browser.ts';
export * from './platform/rsa.browser.ts';
