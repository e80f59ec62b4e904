import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { NodeObs, type Settings } from 'obs-api';
import { type CanvasSize, toCanvasSize } from 'services/scene-collections/canvas-size';
import { isOutputRunning } from 'services/scene-collections/is-output-running';
import { type Ini, readIni } from './installation';
import { renameKeys } from './translation';

export interface Profile {
  basic: Ini;
  streamEncoder: Settings;
  recordEncoder: Settings;
}

/** A file that is missing or can't be read has no rows. */
export function readProfile(folder: string, onFailure: (path: string, error: unknown) => void) {
  function read<Rows extends object>(name: string, parse: (path: string) => Rows) {
    const path = join(folder, name);
    try {
      return (existsSync(path) ? { ...parse(path) } : {}) as Rows;
    } catch (error) {
      onFailure(path, error);
      return {} as Rows;
    }
  }
  const readJson = (path: string): Settings => JSON.parse(readFileSync(path, 'utf8'));
  return {
    basic: read('basic.ini', readIni),
    streamEncoder: read('streamEncoder.json', readJson),
    recordEncoder: read('recordEncoder.json', readJson),
  } satisfies Profile;
}

export const getCanvasSize = ({ basic }: Profile): CanvasSize | undefined =>
  toCanvasSize(basic.Video?.BaseCX, basic.Video?.BaseCY);

/** Those of our rows that have other names there. */
const ourNames = {
  FilenameFormatting: 'fileNamePattern',
  DelayPreserve: 'delayKeepOnReconnect',
  Reconnect: 'reconnectOn',
  RetryDelay: 'reconnectWaitSec',
  MaxRetries: 'reconnectTries',
  RecSplitFileSize: 'splitSizeMB',
};

/** In the order of their numbers there. */
const rateTypes = ['Common FPS Values', 'Integer FPS Value', 'Fractional FPS Value'];

/** The engine takes only the rows that it knows, with values that they can have: never a token. */
function saveRows(category: string, rows: Settings) {
  const parameters = Object.entries(rows).map(([name, currentValue]) => ({ name, currentValue }));
  NodeObs.OBS_settings_saveSettings(category, [{ parameters }]);
}

/** Lays the profile over the engine's settings. The size of the canvas belongs to each collection. */
export function applyProfile({ basic, streamEncoder, recordEncoder }: Profile) {
  const isAdvanced = basic.Output?.Mode === 'Advanced';
  const own = isAdvanced ? basic.AdvOut : basic.SimpleOutput;
  const rows = renameKeys({ ...basic.Output, ...own }, ourNames);
  // Such as "hybrid_mp4", which is a kind of "mp4".
  if (own?.RecFormat2) rows.RecFormat = own.RecFormat2.replace(/^.*_|^mpeg/, '');
  if (isAdvanced) {
    Object.assign(rows, streamEncoder);
    for (const [name, value] of Object.entries(recordEncoder)) rows[`Rec${name}`] = value;
  }
  // The mode first: it decides which rows there are.
  if (basic.Output || own) saveRows('Output', { Mode: isAdvanced ? 'Advanced' : 'Simple' });
  saveRows('Output', rows);
  saveRows('Advanced', rows);

  if (isOutputRunning()) {
    console.warn('OBS Importer: output size and frame rate are skipped, since an output runs');
    return;
  }
  const { OutputCX, OutputCY, FPSType = 0, FPSCommon, FPSInt, FPSNum, FPSDen } = basic.Video ?? {};
  const rate = { FPSCommon, FPSInt, FPSNum, FPSDen };
  const hasRate = Object.values(rate).some(Boolean);
  saveRows('Video', {
    Output: `${OutputCX}x${OutputCY}`,
    ...(hasRate && { FPSType: rateTypes[Number(FPSType)], ...rate }),
  });
}
