import { startWorker } from 'services/core/worker.fixture';
import type { NavigationService } from 'services/navigation';
import { expect, test } from 'vitest';

test('who hears of a navigation finds the new page in the state', async () => {
  const { getService } = await startWorker(() => [import('services/navigation')]);
  const navigation = getService<NavigationService>('NavigationService');
  const heard: unknown[] = [];
  navigation.navigated.subscribe(({ currentPage, params }) =>
    heard.push([currentPage, params, navigation.state.currentPage, navigation.state.params]),
  );
  navigation.navigate('Highlighter', { view: 'clips' });
  navigation.navigate('Studio');
  expect(heard).toEqual([
    ['Highlighter', { view: 'clips' }, 'Highlighter', { view: 'clips' }],
    ['Studio', {}, 'Studio', {}],
  ]);
});
