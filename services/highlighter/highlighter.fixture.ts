import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { NavigationService } from 'services/navigation';
import { startPlatformsWith } from 'services/platforms/platforms.fixture';
import { makeFolder } from 'test/helpers/folder';
import { onTestFinished, vi } from 'vitest';
import type { HighlighterService } from '.';
import { pathWithoutIdling } from './clips.fixture';
import { EGame } from './games';
import { EAiDetectionState, type HighlightedStream } from './models';

export const storageKey = 'PersistentStatefulService-HighlighterService';

/** With an account on Twitch and YouTube, and without the pause before a detection. */
export async function startHighlighter(stored?: object) {
  const appData = makeFolder();
  const userData = join(appData, 'data');
  mkdirSync(userData);
  const storage: Record<string, string> = stored ? { [storageKey]: JSON.stringify(stored) } : {};
  const studio = await startPlatformsWith(
    {
      loadMore: () => [import('.')],
      paths: { userData },
      storage,
    },
    'twitch',
    'youtube',
  );
  vi.stubEnv('PATH', pathWithoutIdling(makeFolder()));
  onTestFinished(() => void vi.unstubAllEnvs());
  vi.spyOn(console, 'info').mockReturnValue();
  const highlighter = studio.getService<HighlighterService>('HighlighterService');
  const navigation = studio.getService<NavigationService>('NavigationService');
  return {
    ...studio,
    highlighter,
    storage,
    state: highlighter.state,
    detectorFolder: join(appData, 'quillmarch-highlighter'),
    pause: vi.spyOn(highlighter, 'wait').mockResolvedValue(),
    navigate: vi.spyOn(navigation, 'navigate').mockReturnValue(),
    /** The analytics events of that type. */
    eventsOf: (type: string) =>
      studio.analytics.mock.calls
        .map(([, value]) => value as { type?: string })
        .filter(value => value?.type === type),
  };
}

/** Files in one new folder that are no videos. */
export function makeFiles(...names: string[]) {
  const folder = makeFolder();
  return names.map(name => {
    writeFileSync(join(folder, name), name);
    return join(folder, name);
  });
}

export const streamOf = (id: string, type = EAiDetectionState.FINISHED): HighlightedStream => ({
  id,
  title: id,
  game: EGame.FORTNITE,
  date: '2026-01-01T00:00:00.000Z',
  path: '/nowhere.mp4',
  state: { type, progress: 40 },
});
