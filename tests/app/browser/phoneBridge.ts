/** The phone's side of the bridge: a secure store, and notices about the app, which `returnToApp` sends. */
export const phoneBridge = (connections: string) => `
  const store = new Map([['tallora_connections', ${JSON.stringify(connections)}]]);
  const secureStore = {
    keys: () => ({ value: [...store.keys()] }),
    get: ({ key }) => (store.has(key) ? { value: store.get(key) } : Promise.reject(new Error('no such key'))),
    set: ({ key, value }) => void store.set(key, value),
  };
  const methods = (...names) => names.map((name) => ({ name, rtype: 'promise' }));
  const stateListeners = [];
  window.returnToApp = () => stateListeners.forEach((callBack) => callBack({ isActive: true }));
  window.androidBridge = {};
  window.Capacitor = {
    PluginHeaders: [
      { name: 'SecureStoragePlugin', methods: methods('keys', 'get', 'set') },
      { name: 'App', methods: [{ name: 'addListener' }, ...methods('removeListener')] },
    ],
    nativePromise: async (plugin, method, options) => secureStore[method]?.(options),
    async nativeCallback(plugin, method, { eventName }, callBack) {
      if (eventName === 'appStateChange') stateListeners.push(callBack);
      return 'a listener';
    },
  };
`;
