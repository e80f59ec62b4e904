import { createRequire } from 'node:module';

interface UserModule {
  initialize(): void;
}

export const ModuleFactory = {
  /** Runs a Node module, with all the rights of the studio. Its `initialize` gets the data folder. */
  open(file: string, dataFolder: string): UserModule {
    const loaded: { initialize?: (dataFolder: string) => void } = createRequire(file)(file);
    const { initialize } = loaded;
    if (typeof initialize !== 'function') throw new Error(`${file} has no function "initialize"`);
    return { initialize: () => initialize.call(loaded, dataFolder) };
  },
};
