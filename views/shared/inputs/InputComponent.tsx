import { type ComponentType, type FunctionComponent, memo } from 'react';
import { isDeepEqual } from 'util/deep-equal';

const isSame = (last: Record<string, unknown>, next: Record<string, unknown>) => {
  const keys = Object.keys(next);
  if (keys.length !== Object.keys(last).length) return false;
  return keys.every(key =>
    key === 'value' ? isDeepEqual(last[key], next[key]) : Object.is(last[key], next[key]),
  );
};

/** Draws an input again only when its properties change; its value counts by content. */
export const InputComponent = <P extends object>(input: FunctionComponent<P>) =>
  memo(input, isSame as (last: P, next: P) => boolean) as unknown as ComponentType<P>;
