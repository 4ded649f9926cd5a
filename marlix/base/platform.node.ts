export * from './platform/http.node.ts';
export * from './platform/proxyAgents.node.ts';
export * from './platform/rsa.node.ts';
export * from './platform/socket.node.ts';
export * from './platform/files.node.ts';
export * from './platform/outsideCode.node.ts';
export * from './platform/compression.node.ts';
