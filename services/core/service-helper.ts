import { inheritMutations } from './mutations';

/** What every object of a helper class carries: it stands for one thing of a service, in any window. */
export interface Helper {
  _isHelper: true;
  /** Identify the thing, such as ids. A class can give others than it was constructed with. */
  _constructorArgs: unknown[];
  _resourceId: string;
  isDestroyed(): boolean;
  getModel?(): object;
}

type HelperClass = new (...args: never[]) => { isDestroyed(): boolean };

type Method = (this: Helper, ...args: unknown[]) => unknown;

export const isHelper = (value: unknown): value is Helper =>
  typeof value === 'object' && value !== null && (value as Helper)._isHelper === true;

/**
 * The data of a destroyed object stay readable; its methods fail. They are replaced once for the class:
 * lists make such objects by the thousand.
 */
function guardMethods(prototype: object) {
  const guarded = new Set(['constructor', 'isDestroyed']);
  for (let owner = prototype; owner !== Object.prototype; owner = Object.getPrototypeOf(owner)) {
    for (const [name, { value }] of Object.entries(Object.getOwnPropertyDescriptors(owner))) {
      if (guarded.has(name) || typeof value !== 'function') continue;
      guarded.add(name);
      const run = value as Method;
      const method: Method = function (...args) {
        if (!this.isDestroyed()) return run.apply(this, args);
        throw new Error(
          `Trying to call the method "${name}" on destroyed object "${this._resourceId}"`,
        );
      };
      Object.defineProperty(prototype, name, { value: method, configurable: true, writable: true });
    }
  }
}

/** Marks a class whose objects belong to a service and are addressed across windows by their arguments. */
export function ServiceHelper(parentServiceName: string) {
  return <T extends HelperClass>(Base: T): T => {
    const Named = {
      [Base.name]: class extends (Base as unknown as new (...args: unknown[]) => Helper) {
        static _isHelperFor = parentServiceName;

        constructor(...args: unknown[]) {
          super(...args);
          if (!this._constructorArgs) this._constructorArgs = args;
        }

        override get _isHelper() {
          return true as const;
        }

        override get _resourceId() {
          return Base.name + JSON.stringify(this._constructorArgs);
        }
      },
    }[Base.name];
    inheritMutations(Named);
    guardMethods(Named.prototype);
    return Named as unknown as T;
  };
}
