import { startStudio } from 'services/scenes/studio.fixture';
import { EEncoderFamily, EFileFormat, type OutputSettingsService } from 'services/settings/output';
import { expect, test } from 'vitest';

test('a record is written into the rows of its mode, and read from them', async () => {
  const studio = await startStudio(() => [import('services/settings/output')]);
  const output = studio.getService<OutputSettingsService>('OutputSettingsService');
  output.setSettings({
    streaming: { bitrate: 2500 },
    recording: { path: '/simple', format: EFileFormat.mkv },
    replayBuffer: { enabled: true, time: 45 },
  });
  expect(output.getSettings()).toMatchObject({
    mode: 'Simple',
    streaming: { encoder: 'x264', bitrate: 2500, preset: 'veryfast', hasCustomResolution: false },
    recording: { path: '/simple', format: 'mkv', bitrate: 2500, isSameAsStream: true },
  });
  expect(output.getRecordingSettings()).toMatchObject({ quality: 0, videoEncoder: 'obs_x264' });

  const streaming = { bitrate: 6000, preset: 'fast', encoderOptions: 'bframes=0' };
  const recording = { path: '/advanced', encoder: EEncoderFamily.x264, bitrate: 9000 };
  output.setSettings({ mode: 'Advanced', inputResolution: '1280x720', streaming, recording });
  expect(output.getSettings()).toMatchObject({
    streaming,
    recording: { ...recording, isSameAsStream: false },
  });
  expect(output.getReplayBufferSettings()).toMatchObject({ duration: 45, mixer: 1 });
  expect(studio.videoSettings.baseWidth).toBe(1280);

  output.setSettings({ mode: 'Simple' });
  expect(output.getSettings().streaming.bitrate).toBe(2500);
});
