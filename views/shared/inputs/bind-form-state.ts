import { type FieldBinding, injectFormBinding } from 'views/store';

type Bindings<T> = { [K in keyof T]-?: FieldBinding<T[K]> };

/** For each field of a state what its input takes: name, value, and a change that patches that field. */
export function bindFormState<T extends object, E extends object = object>(
  getState: () => T,
  update: (patch: Partial<T>) => void,
  extra?: E,
): Bindings<T> & E {
  const fields = Object.entries(getState()).map(([name, value]) => [
    name,
    { name, value, onChange: (next: unknown) => update({ [name]: next } as Partial<T>) },
  ]);
  return { ...Object.fromEntries(fields), ...extra };
}

/** As `bindFormState`, but each field is read when it is asked for. */
export const createBinding = <T extends object, Extra = unknown>(
  state: T | (() => T),
  update: (patch: Partial<T>) => unknown,
  getExtraProps?: (name: keyof T & string) => Extra,
) =>
  injectFormBinding(
    typeof state === 'function' ? (state as () => T) : () => state,
    update,
    getExtraProps,
  );
