/*
 * Checks with real child processes that inputs on one device share a single listener, which ends
 * once nobody needs it. Changes go into `SoundSide`; results are read from its meter reports and
 * from the process list.
 */
import { execFileSync } from 'node:child_process';
import type { MeterRecord, Report } from 'engine/protocol';
import { eventually } from 'test/helpers/eventually';
import { afterEach, expect, test } from 'vitest';
import { input, program } from '../pictures/records.fixture';
import { SoundSide } from './index';

const microphone = (device: string) => input('wasapi_input_capture', { device_id: device });

/**
 * The odd frequency also marks the process: `listeners` searches for it, so change both together.
 */
const tone = ['-f', 'lavfi', '-i', 'sine=frequency=777'];

const reports: Report[] = [];
const sound = new SoundSide({ tone }, report => reports.push(report));
afterEach(() => sound.close());

const lastMeters = (): MeterRecord[] =>
  reports.findLast(report => report.report === 'meters')?.meters ?? [];

/**
 * Counts direct children of this process. The space after the id keeps 12 from matching 123.
 */
const listeners = () =>
  execFileSync('ps', ['-eo', 'ppid=,args='], { encoding: 'utf8' })
    .split('\n')
    .filter(line => line.trim().startsWith(`${process.pid} `) && line.includes('frequency=777'));

test('a device is listened to once for all its inputs, and only while one is needed', async () => {
  sound.apply({ op: 'put-meters', handles: [1, 2, 3, 4, 5] });
  sound.apply({ op: 'put-source', handle: 1, state: microphone('tone') });
  sound.apply({ op: 'put-source', handle: 2, state: microphone('tone') });
  sound.apply({ op: 'put-source', handle: 3, state: microphone('unplugged') });
  sound.apply({ op: 'put-source', handle: 4, state: microphone('default') });
  sound.apply({ op: 'put-source', handle: 5, state: microphone('unplugged and in no scene') });
  sound.apply(program(null, { channels: [null, 1, 2, 3, 4] }));

  // an eighth of full scale, spread over two channels; a chosen device that is away is silent
  await eventually(() => {
    // An eighth is -18.06 dB and the spreading takes another 3.01, so -21.07 rounds to -21.
    const levels = lastMeters().map(({ handle, peak }) => [handle, Math.round(peak[0])]);
    expect(levels).toEqual([
      [1, -21],
      [2, -21],
      [3, -65_535],
    ]);
  });
  expect(listeners()).toHaveLength(1);

  // Input 2 stays defined but is neither measured nor on the program. The listener lingers briefly
  // for sound still on its way, hence the waiting below.
  sound.apply({ op: 'put-meters', handles: [] });
  sound.apply({ op: 'drop-source', handle: 1 });
  sound.apply(program(null));
  await eventually(() => expect(listeners()).toHaveLength(0));
});
