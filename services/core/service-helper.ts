import { inheritMutations } from './mutations';

/** What every object of a helper class carries: it stands for one thing of a service, in any window. */
export interface Helper {
  _isHelper: true;
  /** Identify the thing, such as ids. */
  _constructorArgs: unknown[];
  _resourceId: string;
  isDestroyed(): boolean;
  getModel?(): object;
}

type HelperClass = new (...args: never[]) => { isDestroyed(): boolean };

export const isHelper = (value: unknown): value is Helper =>
  typeof value === 'object' && value !== null && (value as Helper)._isHelper === true;

export const helperResourceId = (className: string, constructorArgs: unknown[]) =>
  className + JSON.stringify(constructorArgs);

/** The data of a destroyed object stay readable; its methods fail. */
function guardDestroyed<T extends Helper>(helper: T): T {
  return new Proxy(helper, {
    get(target, key, receiver) {
      const value = Reflect.get(target, key, receiver);
      if (typeof value !== 'function' || key === 'isDestroyed' || key === 'constructor')
        return value;
      if (!target.isDestroyed()) return value;
      return () => {
        throw new Error(
          `Trying to call the method "${String(key)}" on destroyed object "${target._resourceId}"`,
        );
      };
    },
  });
}

/** Marks a class whose objects belong to a service and are addressed across windows by their arguments. */
export function ServiceHelper(parentServiceName: string) {
  return <T extends HelperClass>(Base: T): T => {
    const Named = {
      [Base.name]: class extends (Base as unknown as new (...args: unknown[]) => Helper) {
        static _isHelperFor = parentServiceName;

        constructor(...args: unknown[]) {
          super(...args);
          this._isHelper = true;
          this._constructorArgs = args;
          this._resourceId = helperResourceId(Base.name, args);
          // biome-ignore lint/correctness/noConstructorReturn: callers get the guarded object only
          return guardDestroyed(this);
        }
      },
    }[Base.name];
    inheritMutations(Named);
    return Named as unknown as T;
  };
}
