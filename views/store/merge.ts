type Method = (...args: unknown[]) => unknown;

type Merged<List> = List extends [infer First, ...infer Rest]
  ? Omit<First, keyof Merged<Rest>> & Merged<Rest>
  : unknown;

const liveObjects = new WeakSet<object>();

/** Marks an object whose members read state, so that a view which holds it follows these reads. */
export function markLive<T extends object>(object: T): T {
  liveObjects.add(object);
  return object;
}

export const isLive = (value: unknown): value is object => liveObjects.has(value as object);

const boundMethods = new WeakMap<object, WeakMap<Method, Method>>();

function bindOnce(method: Method, owner: object): Method {
  const methods = boundMethods.get(owner) ?? new WeakMap<Method, Method>();
  boundMethods.set(owner, methods);
  if (!methods.has(method)) methods.set(method, method.bind(owner));
  return methods.get(method)!;
}

/** Reads through several objects; the last that has a name gives it. Methods come bound. */
export function merge<List extends object[]>(...objects: List): Merged<List> {
  const findOwner = (name: PropertyKey) => objects.findLast(object => name in object);
  const merged = new Proxy(
    {},
    {
      get(_target, name) {
        const owner = findOwner(name);
        const value: unknown = owner && Reflect.get(owner, name);
        return typeof value === 'function' ? bindOnce(value as Method, owner!) : value;
      },
      set: (_target, name, value) => Reflect.set(findOwner(name) ?? objects.at(-1)!, name, value),
      has: (_target, name) => findOwner(name) !== undefined,
      ownKeys: () => [...new Set(objects.flatMap(object => Object.keys(object)))],
      getOwnPropertyDescriptor: (_target, name) =>
        findOwner(name) && { configurable: true, enumerable: true, writable: true },
    },
  );
  return markLive(merged) as Merged<List>;
}
