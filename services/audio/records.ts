import type { TimePair, VolmeterReport } from 'obs-api';

/** The engine's output channels of the sound devices that every scene has. */
export enum E_AUDIO_CHANNELS {
  OUTPUT_1 = 1,
  OUTPUT_2 = 2,
  INPUT_1 = 3,
  INPUT_2 = 4,
  INPUT_3 = 5,
}

export enum AudioNotificationType {
  YouAreMuted,
  NoSignalFromAudioInput,
}

/** One gain, told in three ways. */
export interface FaderDetails {
  /** The fader's position, 0 to 1 in hundredths. */
  deflection: number;
  db: number;
  mul: number;
}

/** Of the values of `monitoringType`: the user hears it, viewers don't. */
export const monitorOnly = 1;

/** How a source with sound is mixed. */
export interface AudioSourceState {
  sourceId: string;
  fader: FaderDetails;
  /** Its sound goes through the mixer; that of a web page can go past it. */
  isControlledViaObs: boolean;
  /** Bit i is track i + 1. */
  audioMixers: number;
  /** A value of `AudioSource.monitoringOptions`. */
  monitoringType: number;
  forceMono: boolean;
  /** In ms; may be negative. */
  syncOffset: number;
  mixerHidden: boolean;
}

/** All that the user can set. Whether a source is muted is in its own record, and nowhere else. */
export interface AudioSettings extends AudioSourceState {
  muted: boolean;
}

export interface AudioState {
  audioSources: Record<string, AudioSourceState>;
}

/** The levels of one source in decibels, a value for each of its channels. */
export type VolmeterData = VolmeterReport;

/** Of an input's `flags`. */
export const forceMonoFlag = 2;

export const timeSpecToMs = ({ sec, nsec }: TimePair) => 1000 * sec + Math.floor(nsec / 1e6);

export const msToTimeSpec = (ms: number): TimePair => ({
  sec: Math.trunc(ms / 1000),
  nsec: 1e6 * Math.trunc(ms % 1000),
});
