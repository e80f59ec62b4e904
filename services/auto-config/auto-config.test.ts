import type { AutoConfigService } from 'services/auto-config';
import { startStudio } from 'services/scenes/studio.fixture';
import { expect, test, vi } from 'vitest';

test("the end of each of the engine's steps starts the next, and the result reaches the canvas", async () => {
  const { obs, getService, videoSettings } = await startStudio(() => [
    import('services/auto-config'),
  ]);
  const config = getService<AutoConfigService>('AutoConfigService');
  const ran: string[] = [];
  const play = (description: string) => () => {
    ran.push(description);
    config.handleProgress({ event: 'stopping_step', description });
  };
  vi.spyOn(obs.NodeObs, 'StartStreamEncoderTest').mockImplementation(play('streamingEncoder_test'));
  vi.spyOn(obs.NodeObs, 'StartRecordingEncoderTest').mockImplementation(
    play('recordingEncoder_test'),
  );
  vi.spyOn(obs.NodeObs, 'StartCheckSettings').mockImplementation(play('checking_settings'));
  vi.spyOn(obs.NodeObs, 'StartSaveStreamSettings').mockImplementation(play('saving_service'));
  vi.spyOn(obs.NodeObs, 'StartSaveSettings').mockImplementation(() => {
    videoSettings.contexts.horizontal!.legacySettings = { outputWidth: 960, outputHeight: 540 };
    config.handleProgress({ event: 'done', description: '' });
  });
  play('bandwidth_test')();
  expect(ran).toHaveLength(5);
  expect(videoSettings.outputResolutions.horizontal.outputWidth).toBe(960);

  const heard = vi.fn();
  config.configProgress.subscribe(heard);
  const setDefaults = vi.spyOn(obs.NodeObs, 'StartSetDefaultSettings');
  config.handleProgress({ event: 'error', description: 'No network' });
  expect(setDefaults).toHaveBeenCalledOnce();
  expect(heard).toHaveBeenCalledExactlyOnceWith({ event: 'error', description: 'No network' });
});
