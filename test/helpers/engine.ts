/** The built engine, used through its binding as the worker does it. */
import { spawnSync } from 'node:child_process';
import { join } from 'node:path';
import { IPC, NodeObs, type OutputSignalInfo, Video, VideoFactory } from 'velmora';
import { expect, vi } from 'vitest';

/**
 * Grows for as long as the module is loaded: nothing here empties it, so signalled can be
 * satisfied by an entry from before its call.
 */
export const signals: OutputSignalInfo[] = [];

/** It gets the environment of this process. */
export function startEngine(userDataFolder: string) {
  vi.stubEnv('TARVO_ENGINE_ENTRY', join(import.meta.dirname, '../../dist/engine/main.js'));
  IPC.host('tarvo-engine-run');
  expect(NodeObs.OBS_API_initAPI('en-US', userDataFolder, '0.1.0', '')).toBe(0);
  NodeObs.OBS_service_connectOutputSignals(info => signals.push(info));
}

/** 0 while there is none. */
export const engineProcess = () =>
  Number(spawnSync('pgrep', ['-P', `${process.pid}`, '-f', 'engine/main.js']).stdout);

/** Settled once nothing writes to its folder any more. */
export async function endEngine() {
  IPC.disconnect();
  // pgrep prints nothing once no child matches, and Number turns that into 0. Until then the
  // failing expect makes waitFor try again, for up to 40 seconds.
  await vi.waitFor(() => expect(engineProcess()).toBe(0), 40_000);
}

export function createCanvasContext(canvas: { width: number; height: number; frameRate: number }) {
  const context = VideoFactory.create();
  const { width, height, frameRate } = canvas;
  const size = { baseWidth: width, baseHeight: height, outputWidth: width, outputHeight: height };
  // The spread keeps the fields that are not named here. A rate of 60 becomes 60/1, and equal base
  // and output sizes mean no scaling.
  context.video = { ...context.video, ...size, fpsNum: frameRate, fpsDen: 1 };
  Video.video = context.video;
  return context;
}

export function setValue(category: string, name: string, value: unknown) {
  const { data } = NodeObs.OBS_settings_getSettings(category);
  const row = data.flatMap(({ parameters }) => parameters).find(row => row.name === name);
  if (!row) throw new Error(`No such setting: ${category}, ${name}`);
  // The row is still part of data, so this write is what the save below sends, along with the rest
  // of the category unchanged.
  row.currentValue = value as typeof row.currentValue;
  NodeObs.OBS_settings_saveSettings(category, data);
}

export const signalled = (type: string, signal: string) =>
  vi.waitFor(
    () => {
      const found = signals.find(info => info.type === type && info.signal === signal);
      // Throwing here is what makes waitFor poll again; after 15 seconds the message lists the
      // signals that did come.
      expect(found, `${type} ${signal} among ${JSON.stringify(signals)}`).toBeTruthy();
      return found!;
    },
    { timeout: 15_000 },
  );
