export * from './platform/http.node.ts';
export * from './platform/proxyAgents.node.ts';
