import { act } from 'react';
import { setStore } from 'services/core/mutations';
import { Store } from 'services/core/store';
import { sleep } from 'util/time';
import { createTestRoot } from 'views/mount.fixture';
import { useModule } from 'views/store';
import { expect, test, vi } from 'vitest';
import { finishBeforeLoading, useLoading } from './use-loading';

const store = new Store();
const noteViews = vi.hoisted(() => vi.fn());
vi.mock('views/services', () => ({
  Services: {
    AppService: {
      get state() {
        return store.read('AppService');
      },
      actions: { noteViews },
    },
  },
}));
vi.mock('shell/client/ipc', () => ({ getStartRecord: () => ({ windowId: 'child' }) }));
setStore(store);

const calls: string[] = [];
noteViews.mockImplementation((_, areShown) => calls.push(areShown ? 'shown' : 'gone'));

class Editor {
  destroy() {
    finishBeforeLoading(sleep(20).then(() => void calls.push('saved')));
  }
}
const Form = () => void useModule(Editor);
const Page = () => (useLoading() ? null : <Form />);

test('the worker hears that the views have gone once their modules have handed in the last edit', async () => {
  store.replace('AppService', { loading: false });
  await createTestRoot()(<Page />);
  await act(async () => store.replace('AppService', { loading: true }));
  await vi.waitFor(() => expect(calls).toContain('gone'));
  expect(calls).toEqual(['shown', 'saved', 'gone']);
});
