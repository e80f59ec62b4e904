export interface UserModule {
  initialize(): void;
}

export const ModuleFactory = {
  open(file: string, _dataFolder: string): UserModule {
    throw new Error(`The engine loads no modules of users: ${file}`);
  },
};
