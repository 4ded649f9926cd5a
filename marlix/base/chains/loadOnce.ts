const loads = new Map<string, Promise<any>>();

/** Loads an outside module once in a process; after a failure the next call tries again. */
export function loadOnce<Module>(name: string, load: () => Promise<Module>): Promise<Module> {
  let loading = loads.get(name);
  if (loading === undefined) {
    loading = load();
    loads.set(name, loading);
    loading.catch(() => loads.delete(name));
  }
  return loading;
}
