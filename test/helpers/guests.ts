import { Mutex } from 'util/mutex';
import { type PrivateDisplay, startDisplay } from './display';
import { dismissTips } from './editor';
import { Preview } from './preview';
import { RunningStudio, waitFor } from './studio';

interface ParticipantOptions {
  /** Leads to the stand-in, and to a sound server if the studio is to have one. */
  environment: object;
  /** Inputs of ffmpeg. Without a microphone, that of the sound server stays. */
  devices: { webcam: string[]; microphone?: string[] };
}

/** The stand-in has one user at its login page. */
const logins = new Mutex();

/** A studio on a display of its own, logged in, with a webcam that no scene shows and a source for guests. */
export class Participant {
  private constructor(
    readonly studio: RunningStudio,
    private readonly display: PrivateDisplay,
  ) {}

  static async start({ environment, devices }: ParticipantOptions) {
    const display = await startDisplay();
    const studio = new RunningStudio({
      environment: {
        ...display.environment,
        PULSE_SERVER: 'unix:/nonexistent',
        ...environment,
        TARVO_ENGINE_TEST_DEVICES: JSON.stringify(devices),
      },
    });
    return new Participant(studio, display);
  }

  async prepare(platform: 'twitch' | 'youtube', video: object = { fpsNum: 30, fpsDen: 1 }) {
    await Preview.find(this.studio);
    await dismissTips(this.studio);
    await logins.do(() => this.ask('User', `actions.return.startAuth('${platform}', 'external')`));
    await waitFor('the scenes of the account', () => this.ask('App', 'state.loading === false'));
    await this.studio.evaluate(
      'main',
      `(async () => {
        sm.getResource('VideoSettingsService').setSettings(${JSON.stringify(video)});
        const scene = sm.getResource('ScenesService').createScene('Talk', { makeActive: true });
        const { executeCommand } = sm.getResource('EditorCommandsService').actions.return;
        const add = (...source) => executeCommand('CreateNewItemCommand', scene.id, ...source);
        (await add('Webcam', 'dshow_input', { video_device_id: 'webcam' })).setVisibility(false);
        await add('Pairview', 'mediasoupconnector');
        sm.getResource('SelectionService').views.globalSelection.reset();
      })()`,
    );
  }

  ask<T>(service: string, member: string) {
    return this.studio.evaluate<T>('main', `sm.getResource('${service}Service').${member}`);
  }

  /** In place of the default microphone. */
  chooseTestMicrophone() {
    return this.ask('GuestCam', `views.audioSource.updateSettings({ device_id: 'microphone' })`);
  }

  /** Gives the path of the file. */
  async record(meanwhile: () => Promise<unknown>): Promise<string> {
    const files = 'views.sortedRecordings.map(({ filename }) => filename)';
    const known = (await this.ask<string[]>('RecordingMode', files)).length;
    const folder = JSON.stringify(this.studio.folder);
    await this.ask('Settings', `setSettingValue('Output', 'FilePath', ${folder})`);
    await this.ask('Streaming', 'toggleRecording()');
    await waitFor('the recording', () =>
      this.ask('Streaming', `state.recordingStatus === 'recording'`),
    );
    await meanwhile();
    await this.ask('Streaming', 'toggleRecording()');
    return waitFor('the file', async () => {
      const now = await this.ask<string[]>('RecordingMode', files);
      return now.length > known && now[0];
    });
  }

  async stop() {
    await this.studio.closeAndRemoveData();
    await this.display.stop();
  }
}
