import { expect, test, vi } from 'vitest';
import { EPlatformCallResult } from '../platform-interface';
import { startPlatforms } from '../platforms.fixture';

test('the address is stored, the key lasts one stream and is never stored', async () => {
  const { getPlatformService, prepareStream } = await startPlatforms('twitch');
  const { storage } = await import('services/core/storage');
  const instagram = getPlatformService('instagram');
  await prepareStream('instagram', { streamUrl: 'rtmp://own/live', streamKey: 'by-hand' });
  expect(instagram.streamTarget).toMatchObject({ server: 'rtmp://own/live', key: 'by-hand' });
  expect(await instagram.validatePlatform()).toBe(EPlatformCallResult.Success);
  const stored = () => storage.getItem('InstagramService');
  await vi.waitFor(() => expect(stored()).toContain('rtmp://own/live'), 10_000);
  expect(stored()).not.toContain('by-hand');

  await instagram.afterStopStream!();
  expect(await instagram.validatePlatform()).toBe(EPlatformCallResult.Error);
});
