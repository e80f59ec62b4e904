import { markLive } from './merge';

export interface FieldBinding<T> {
  name: string;
  value: T;
  onChange: (value: T) => void;
}

type FormBinding<T, Extra = unknown> = {
  [Name in keyof T]-?: FieldBinding<T[Name]> & Extra;
};

/** For any field of a state what its input takes: name, value, and a change that patches it. */
export function injectFormBinding<T extends object, Extra = unknown>(
  getState: () => T,
  update: (patch: Partial<T>) => unknown,
  getExtraProps?: (name: keyof T & string) => Extra,
): FormBinding<T, Extra> {
  const bind = (name: keyof T & string) => ({
    name,
    value: getState()[name],
    onChange: (value: unknown) => void update({ [name]: value } as Partial<T>),
    ...getExtraProps?.(name),
  });
  return markLive(
    new Proxy({} as FormBinding<T, Extra>, {
      get: (_target, name) =>
        typeof name === 'string' ? bind(name as keyof T & string) : undefined,
    }),
  );
}

/** `injectFormBinding` for a view without a module. */
export const createFormBinding = <T extends object, Extra = unknown>(
  ...args: Parameters<typeof injectFormBinding<T, Extra>>
) => ({ proxy: injectFormBinding(...args) });
