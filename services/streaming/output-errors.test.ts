import type { SettingsService } from 'services/settings';
import type { WindowsService } from 'services/windows';
import { expect, test, vi } from 'vitest';
import { collect, startOutputs } from './streaming.fixture';

test('somebody who is logged out hears of the stream key only when the stream fails', async () => {
  const outputs = await startOutputs();
  for (const [output, failure, title, message] of [
    ['stream', { code: -2 }, 'Streaming Error', 'Failed to connect to the streaming server'],
    ['stream', { code: -4 }, 'Streaming Error', 'confirm your server url and stream key'],
    ['recording', { code: -7 }, 'Recording Error', 'not sufficient disk space'],
    ['recording', { code: -4, error: 'It broke' }, 'Recording Error', 'settings.\n\nIt broke'],
    ['replayBuffer', { code: -4 }, 'Replay Buffer Error', 'An unknown Replay Buffer error'],
    ['virtualCamera', { code: -4, error: 'No device' }, 'Virtual Cam Error', 'No device'],
  ] as const) {
    outputs[output]('stop', failure);
    expect(outputs.boxes.boxes).toMatchObject([
      { title, message: expect.stringContaining(message), buttons: ['OK'] },
    ]);
    await outputs.press('OK');
  }
  outputs.recording('writing_error', { code: -4 });
  expect(outputs.boxes.boxes).toEqual([]);
});

test.each([
  { server: '', key: '', error: 'The address of the server and the stream key are missing.' },
  { server: '', key: 'own', error: 'The address of the server is missing.' },
  { server: 'rtmp://own/live', key: '', error: 'The stream key is missing.' },
  {
    ...{ server: 'rtmp://own/live', key: 'wrong', code: -3 },
    error: 'The server refused the stream. Please check its address and the stream key.',
  },
])('$error The box leads to where it is entered', async ({ server, key, error, ...failure }) => {
  const { streamSettings, stream, boxes, press, getService } = await startOutputs();
  const settings = getService<SettingsService>('SettingsService');
  const showSettings = vi.spyOn(settings, 'showSettings').mockReturnValue();
  streamSettings.setSettings({ streamType: 'rtmp_custom', server, key });
  stream('stop', { code: -1, ...failure });
  expect(boxes.boxes).toMatchObject([{ message: error }]);
  await press('Open Settings');
  expect(showSettings).toHaveBeenCalledWith('Stream');
});

test('each output has one box; its later errors are only reported', async () => {
  const outputs = await startOutputs();
  const { streaming, stream, recording, boxes, press, logIn, sent } = outputs;
  logIn('twitch');
  // It closes, and what it has shown would no longer ask for attention.
  outputs.getService<SettingsService>('SettingsService').showSettings('Output');
  const reports = collect(streaming.streamErrorCreated);
  stream('stop', { code: -4, error: JSON.stringify({ platform: 'tiktok', code: 5 }) });
  expect(boxes.boxes).toMatchObject([{ shownIn: 'main' }]);
  await press('More');
  stream('stop', { code: -4, error: 'It broke' });
  recording('stop', { code: -7 });
  expect(boxes.boxes).toMatchObject([
    { message: 'Error Code: 5' },
    { message: expect.stringContaining('disk space') },
  ]);
  expect(reports).toEqual([expect.stringContaining('to Tiktok'), '-4 Error: It broke']);

  await press('OK');
  await press('OK');
  recording('stop', { code: -65 });
  await press('Learn More');
  expect(sent).toContainEqual(['open-external', expect.stringContaining('driver')]);
  expect(reports).toHaveLength(2);
});

test('an error of going live is stored with its message, shown, and ends with the stream', async () => {
  const outputs = await startOutputs();
  const { streaming, stream, streamSettings, boxes, press, logIn, getService } = outputs;
  const { createStreamError } = await import('./stream-error');
  vi.spyOn(console, 'error').mockReturnValue();
  logIn('youtube', 'twitch');
  const changes = collect(streaming.streamInfoChanged);
  const error = createStreamError('PLATFORM_REQUEST_FAILED', { status: 403 }, 'No title');
  error.type = 'SETTINGS_UPDATE_FAILED';
  streaming.setError(error, 'twitch');
  expect(streaming.views.error).toEqual({
    type: 'SETTINGS_UPDATE_FAILED',
    message: 'The request to the platform failed',
    details: 'No title',
    status: 403,
    platform: 'twitch',
  });
  await vi.advanceTimersByTimeAsync(0);
  expect(changes).toHaveLength(1);
  const windows = getService<WindowsService>('WindowsService');
  expect(windows.state.child.componentName).toBe('GoLiveWindow');

  streaming.SET_CHECKLIST_ITEM('startVideoTransmission', 'done');
  streaming.resetError();
  expect(streaming.views.info).toMatchObject({ error: null, lifecycle: 'live' });
  stream('stop', { code: -4, error: '{}' });
  expect(streaming.views.lifecycle).toBe('empty');
  expect(boxes.boxes[0].message).toMatch(/^The request to the platform failed. No title. Unknown/);

  await press('OK');
  streamSettings.setSettings({ protectedModeEnabled: false });
  await streaming.goLive();
  stream('start');
  stream('stop', { code: -4, error: '{}' });
  expect(boxes.boxes[0].message).toMatch(/^Unknown/);
});
