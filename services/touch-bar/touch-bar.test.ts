import { existsSync } from 'node:fs';
import { basename } from 'node:path';
import type { AppService } from 'services/app';
import type { NavigationService } from 'services/navigation';
import type { PerformanceService } from 'services/performance';
import { startStudio } from 'services/scenes/studio.fixture';
import type { StreamingService } from 'services/streaming';
import { EStreamingState } from 'services/streaming/records';
import type { TouchBarItem } from 'shell/client/touch-bar';
import { playTouchBar } from 'test/stand-ins/touch-bar';
import { afterEach, expect, test, vi } from 'vitest';

afterEach(() => vi.useRealTimers());

async function startBar() {
  const studio = await startStudio(() => [
    import('services/app'),
    import('services/editor-commands'),
    import('services/performance'),
    import('services/touch-bar'),
  ]);
  vi.useFakeTimers();
  const app = studio.getService<AppService>('AppService');
  const { read, touch } = playTouchBar(studio);
  studio.getService('TouchBarService');
  const whileLoading = [read(), read('child')];
  app.state.loading = false;
  app.loadingChanged.next(false);
  const [performance, microphone, undo, redo, goLive, timer] = read();
  const wait = (milliseconds: number) => {
    vi.advanceTimersByTime(milliseconds);
    read();
  };
  const items = { performance, microphone, undo, redo, goLive, timer };
  return { ...studio, ...items, whileLoading, read, touch, wait };
}

const fileOf = ({ icon }: TouchBarItem) => basename(icon && 'path' in icon ? icon.path : '');

test('both windows have the bar, but not while loading or during the first steps', async () => {
  const { whileLoading, read, getService, undo, redo } = await startBar();
  expect(whileLoading).toEqual([[], []]);
  expect(read('child')).toEqual(read());
  for (const file of [fileOf(undo), fileOf(redo)]) {
    expect(existsSync(`shared-resources/touchbar-icons/${file}`), file).toBe(true);
  }
  const navigation = getService<NavigationService>('NavigationService');
  navigation.navigate('Onboarding');
  expect([read(), read('child')]).toEqual([[], []]);
  navigation.navigate('Studio');
  expect(read()).toHaveLength(6);
});

test('the microphone is followed from when it is added, and what is done to it can be undone', async () => {
  const { microphone, undo, redo, touch, read, sources, audio } = await startBar();
  const [volume, mute] = microphone.items!;
  touch(mute);
  expect(volume).toMatchObject({ label: 'Mic/Aux', value: 0 });

  const { sourceId } = sources.createSource('Headset', 'wasapi_input_capture', {}, { channel: 3 })!;
  read();
  expect(volume).toMatchObject({ label: 'Headset', value: 1000 });
  touch(volume, 400);
  touch(mute);
  expect(audio.views.getSource(sourceId)).toMatchObject({
    muted: true,
    fader: { deflection: expect.closeTo(0.4) },
  });
  expect(mute.icon).toMatchObject({ name: 'NSTouchBarAudioInputMuteTemplate' });
  touch(undo);
  expect(mute.icon).toMatchObject({ name: 'NSTouchBarAudioInputTemplate' });
  touch(undo);
  expect(volume.value).toBeCloseTo(1000);
  touch(redo);
  expect(volume.value).toBeCloseTo(400);
});

test('the button, the timer and the figures follow the stream', async () => {
  const { getService, goLive, timer, performance, touch, wait } = await startBar();
  const streaming = getService<StreamingService>('StreamingService');
  const toggle = vi.spyOn(streaming, 'toggleStreaming').mockResolvedValue();
  touch(goLive);
  expect(toggle).toHaveBeenCalledOnce();

  vi.spyOn(streaming, 'getTimeInState').mockReturnValue(2000);
  const become = (status: EStreamingState) => {
    streaming.SET_STREAMING_STATUS(status, new Date().toISOString());
    streaming.streamingStatusChange.next(status);
    wait(2000);
    return [goLive.label, goLive.backgroundColor, timer.label];
  };
  expect(become(EStreamingState.Live)).toEqual(['End Stream', '#F85640', '00:00:02']);
  expect(become(EStreamingState.Reconnecting)).toEqual(['Reconnecting...', '#F85640', '']);
  expect(become(EStreamingState.Offline)).toEqual(['Go Live', '#80F5D2', '']);

  const { state } = getService<PerformanceService>('PerformanceService');
  Object.assign(state, {
    CPU: 7.26,
    frameRate: 60,
    numberDroppedFrames: 9,
    percentageDroppedFrames: 40,
    streamingBandwidth: 2499.6,
  });
  wait(2000);
  expect(fileOf(performance)).toBe('stats-yellow.png');
  expect(performance.items!.flatMap(({ label }) => label ?? [])).toEqual([
    'CPU: 7.3%',
    'FPS: 60.00',
    'Dropped Frames: 9',
    'Bitrate: 2500 kbps',
  ]);
});
