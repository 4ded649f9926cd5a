/** Reads and runs code that is not shipped with the library. */
export interface OutsideCode {
  read(path: string): Promise<Uint8Array>;
  /** Runs these very bytes as one ES module, and gives its exports. */
  importModule(source: Uint8Array): Promise<any>;
  /** Runs the file as a plain script in the global scope. */
  runScript(path: string): Promise<void>;
}

let imports = 0;

export const outsideCode: OutsideCode | undefined = {
  async read(path) {
    const { readFile } = await import('node:fs/promises');
    return readFile(path);
  },

  importModule(source) {
    // Node remembers even a failed module by its address, so each attempt gets its own.
    const address = `data:text/javascript;base64,${Buffer.from(source).toString('base64')}#${++imports}`;
    return import(/* @vite-ignore */ /* webpackIgnore: true */ /* turbopackIgnore: true */ address);
  },

  async runScript(path) {
    const { runInThisContext } = await import('node:vm');
    runInThisContext(new TextDecoder().decode(await this.read(path)), { filename: path });
  },
};
