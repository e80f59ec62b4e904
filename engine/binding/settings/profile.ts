import { iniFile, jsonFile, ValueStore } from './value-store';

/** Rows of the advanced mode's stream encoder. */
const streamEncoderRows = new Set([
  'rate_control',
  'bitrate',
  'crf',
  'use_bufsize',
  'buffer_size',
  'keyint_sec',
  'preset',
  'target_usage',
  'QualityPreset',
  'profile',
  'tune',
  'x264opts',
]);

const recordEncoderRows = new Set(['Recrate_control', 'Recbitrate', 'Reccrf']);

/** An importer can put another program's file here, which names its rows as the stream encoder does. */
const asRecordEncoderRow = (key: string) => (key.startsWith('Rec') ? key : `Rec${key}`);

/** Everything but the stream targets and the canvases. */
export const profile = new ValueStore([
  jsonFile('streamEncoder.json', key => streamEncoderRows.has(key)),
  jsonFile('recordEncoder.json', key => recordEncoderRows.has(key), asRecordEncoderRow),
  iniFile('basic.ini', () => true),
]);
