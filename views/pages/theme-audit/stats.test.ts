import { join } from 'node:path';
import { startCollections } from 'services/scene-collections/collections.fixture';
import type { ThemeAuditService } from 'services/theme-audit';
import { makeFolder } from 'test/helpers/folder';
import { paint } from 'test/helpers/paint';
import { expect, test, vi } from 'vitest';
import { rateFile } from './stats';

test.each([
  { width: 1279, height: 720, fps: 30000 / 1001, duration: 10, level: 'OK' },
  { width: 1280, height: 720, fps: 50, duration: 10.01, level: 'WARN' },
  { width: 1920, height: 1080, fps: 60000 / 1001, duration: 18.01, level: 'CRITICAL' },
])('a file of $width x $height, $fps fps and $duration s is $level', ({ level, ...figures }) => {
  expect(rateFile(figures).map(stat => stat.level)).toEqual([level, level, level]);
});

test('each item gets its figures, whatever else is unreadable or has its scene’s name', async () => {
  const { scenes, getService } = await startCollections();
  vi.spyOn(console, 'warn').mockReturnValue();
  const film = await paint(join(makeFolder(), 'film.mkv'), 'red', '64x36');
  const [first, second] = [scenes.createScene('Twin'), scenes.createScene('Twin')];
  const { sourceId } = first.createAndAddSource('Film', 'ffmpeg_source', { local_file: film });
  first.createAndAddSource('Picture', 'image_source', {});
  second.addSource(sourceId);
  second.createAndAddSource('Gone', 'ffmpeg_source', { local_file: `${film}.gone` });
  second.createAndAddSource('Empty', 'ffmpeg_source', {});

  const facts = await getService<ThemeAuditService>('ThemeAuditService').readMediaFacts();
  const figures = { width: 64, height: 36, fps: 1, duration: 1 };
  expect(facts.map(fact => [fact.sceneId, fact.name, fact.figures])).toEqual([
    [first.id, 'Film', figures],
    [second.id, 'Empty', undefined],
    [second.id, 'Gone', undefined],
    [second.id, 'Film', figures],
  ]);
});
