import { AudioNotificationType } from 'services/audio/records';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createMicrophoneNotices } from './use-microphone-notices';

const { Services, told } = vi.hoisted(() => {
  const told: string[] = [];
  const Services = {
    StreamingService: { views: { isStreaming: false, isRecording: false } },
    DefaultHardwareService: { state: { enableMuteNotifications: true } },
    JsonrpcService: { createRequest: () => ({}) },
    NotificationsService: {
      actions: { push: ({ message }: { message: string }) => told.push(message) },
    },
  };
  return { Services, told };
});
vi.mock('views/services', () => ({ Services }));
vi.mock('services/i18n', () => ({ $t: (text: string) => text }));

test('each trouble is told while an output runs, and then not for five minutes', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { YouAreMuted, NoSignalFromAudioInput } = AudioNotificationType;
  const hear = createMicrophoneNotices();
  hear(YouAreMuted);
  expect(told).toEqual([]);

  Services.StreamingService.views.isRecording = true;
  hear(YouAreMuted);
  vi.advanceTimersByTime(299_000);
  hear(YouAreMuted);
  hear(NoSignalFromAudioInput);
  expect(told).toEqual([expect.stringMatching(/^Unmute/), expect.stringMatching(/no signal$/)]);

  vi.advanceTimersByTime(1000);
  hear(YouAreMuted);
  vi.advanceTimersByTime(300_000);
  Services.DefaultHardwareService.state.enableMuteNotifications = false;
  hear(YouAreMuted);
  expect(told).toHaveLength(3);
});
