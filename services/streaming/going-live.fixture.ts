import type { OutputSignalInfo } from 'obs-api';
import type { PlatformName } from 'services/platforms';
import { startPlatforms } from 'services/platforms/platforms.fixture';
import type { RestreamService } from 'services/restream';
import type { SettingsService } from 'services/settings';
import type { CustomDestinationRecord } from 'services/settings/streaming';
import type { SignalsService } from 'services/signals-manager';
import type { CanvasDisplay } from 'services/video/canvas-display';
import type { Platform } from 'test/stand-ins/online-services/account';
import { vi } from 'vitest';

export const ownServer = (name: string, display?: CanvasDisplay): CustomDestinationRecord => ({
  name,
  url: `rtmp://${name}.test/live`,
  streamKey: `key-of-${name}`,
  enabled: true,
  display,
});

/** Whose keys they are, as the stand-in names them. */
export const owners = (addresses: string[]) =>
  addresses
    .map(address => /\/(\w+-key|key-of-\w+)[^/]*$/.exec(address)?.[1] ?? address.split('/').at(-1)!)
    .sort();

/** The real services against the stand-in. The engine's streams do at once what they are told. */
export async function startGoingLive(primary: Platform, ...others: Platform[]) {
  const studio = await startPlatforms(primary, ...others);
  const { streaming, getService, online } = studio;
  const { NodeObs } = studio.obs;
  vi.spyOn(console, 'debug').mockReturnValue();

  /** The streams that run, with the server and key that the engine had at their start. */
  const running = new Map<string, { server: string; key: string }>();
  const signal = (canvas: string, signals: string, code = 0) => {
    const service = canvas === 'vertical' ? 'vertical' : 'default';
    for (const signal of signals.split(' ')) {
      if (signal === 'stop') running.delete(canvas);
      const info = { type: 'streaming', service, signal, code, error: '' } as OutputSignalInfo;
      getService<SignalsService>('SignalsService').handOut(info);
    }
  };
  vi.spyOn(NodeObs, 'OBS_service_startStreaming').mockImplementation((canvas = 'horizontal') => {
    const { server, key } = studio.target(canvas === 'vertical' ? 'StreamSecond' : 'Stream');
    running.set(canvas, { server: String(server), key: String(key) });
    setImmediate(signal, canvas, 'starting start');
  });
  const stop = (_force: boolean, canvas = 'horizontal') => {
    if (running.has(canvas)) setImmediate(signal, canvas, 'stopping deactivate stop');
  };
  vi.spyOn(NodeObs, 'OBS_service_stopStreaming').mockImplementation(stop);

  return {
    ...studio,
    signal,
    relay: getService<RestreamService>('RestreamService'),
    settings: getService<SettingsService>('SettingsService'),
    /** The keys, or whole addresses, that a canvas reaches now: straight or through the relay. */
    reached(canvas: CanvasDisplay = 'horizontal') {
      const stream = running.get(canvas);
      if (!stream) return [];
      if (stream.server.endsWith('/relay')) return online.relay.addressesFor(stream.key);
      return [`${stream.server.replace(/\/$/, '')}/${stream.key}`];
    },
    /** Whose keys the engine has had at the start of the streams that run. */
    sentKeys: () => [...running.values()].flatMap(({ key }) => owners([`/${key}`])),
    /** What the window would hand over: these platforms on, with these fields, and the others off. */
    choose(
      chosen: Partial<Record<PlatformName, object>>,
      ...customDestinations: CustomDestinationRecord[]
    ) {
      const settings = { ...streaming.views.savedSettings, customDestinations };
      for (const [name, entry] of Object.entries(settings.platforms)) {
        const fields = chosen[name as PlatformName];
        Object.assign(entry, { enabled: Boolean(fields), title: 'Tonight' }, fields);
      }
      return settings;
    },
    async endStream() {
      if (streaming.isStreaming) await streaming.toggleStreaming();
      while (streaming.isStreaming) await new Promise(setImmediate);
    },
    switchToDualOutput() {
      studio.dualOutput.toggleDualOutputMode(true);
    },
  };
}

export type GoingLive = Awaited<ReturnType<typeof startGoingLive>>;
