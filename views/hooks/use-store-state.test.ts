import { setStore } from 'services/core/mutations';
import { Store } from 'services/core/store';
import { expect, test, vi } from 'vitest';
import { followState } from './use-store-state';

test('only what has appeared is watched, and misses no change since it was rendered', () => {
  const store = new Store();
  setStore(store);
  const change = (list: number[]) => {
    store.replace('numbers', { list });
    store.flush();
  };
  change([1]);
  const select = vi.fn(() => ({ numbers: store.read('numbers') }));
  const { subscribe, getSnapshot } = followState(select);
  const rendered = getSnapshot();
  expect(getSnapshot()).toBe(rendered);

  select.mockClear();
  change([1, 2]);
  expect(select).not.toHaveBeenCalled();

  const onChange = vi.fn();
  const stop = subscribe(onChange);
  expect(getSnapshot()).toEqual({ numbers: { list: [1, 2] } });
  change([3]);
  expect(onChange).toHaveBeenCalledOnce();
  expect(getSnapshot()).toEqual({ numbers: { list: [3] } });

  stop();
  select.mockClear();
  change([4]);
  expect(select).not.toHaveBeenCalled();
});
