import { memo, type ReactNode } from 'react';
import { isDeepEqual } from 'util/deep-equal';

const isSame = (last: Record<string, unknown>, next: Record<string, unknown>) => {
  const keys = Object.keys(next);
  if (keys.length !== Object.keys(last).length) return false;
  return keys.every(key =>
    key === 'value' ? isDeepEqual(last[key], next[key]) : Object.is(last[key], next[key]),
  );
};

/** Draws an input again only when its properties change; its value counts by content. */
export const InputComponent = <Input extends (props: never) => ReactNode>(input: Input) =>
  memo(input, isSame) as unknown as Input;
