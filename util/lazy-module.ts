/** The marked member is an object of the class, made when it is first read. */
export function lazyModule<T>(Module: new () => T) {
  return (target: object, key: string) => {
    Object.defineProperty(target, key, {
      get(this: object) {
        const value = new Module();
        Object.defineProperty(this, key, { value });
        return value;
      },
      configurable: true,
    });
  };
}
