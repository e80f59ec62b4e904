import type { FilterState, Settings } from 'engine/protocol';
import { eventually } from 'test/helpers/eventually';
import { expect, test } from 'vitest';
import { blockLength, channels, toDecibels, toMultiplier } from '../samples';
import { FilterChain } from './index';

const chainOf = (type: string, settings: Settings) => {
  const chain = new FilterChain();
  const state: FilterState = { handle: 1, type, name: type, enabled: true, settings };
  chain.update([state]);
  return chain;
};

/** The level that comes out in the end when a tone of that level goes in for two seconds. */
function steadyLevel(chain: FilterChain, decibels: number, other: Float32Array | null = null) {
  let peak = 0;
  let time = 0;
  for (let count = 0; count < 94; count++) {
    const block = new Float32Array(blockLength * channels);
    for (let index = 0; index < block.length; index += channels) {
      block[index] = Math.sin((time++ / 48_000) * 1000 * 2 * Math.PI) * toMultiplier(decibels);
      block[index + 1] = block[index];
    }
    chain.process(block, () => other);
    peak = block.reduce((highest, sample) => Math.max(highest, Math.abs(sample)), 0);
  }
  return Math.max(-100, toDecibels(peak));
}

const compressor = { ratio: 4, threshold: -20, attack_time: 1, release_time: 500 };
const gate = {
  open_threshold: -26,
  close_threshold: -32,
  attack_time: 5,
  hold_time: 50,
  release_time: 50,
};
const expander = { ratio: 2, threshold: -40, attack_time: 1, release_time: 500 };

test.each([
  { type: 'gain_filter', settings: { db: -6 }, input: -10, output: -16 },
  { type: 'compressor_filter', settings: compressor, input: -30, output: -30 },
  { type: 'compressor_filter', settings: compressor, input: -8, output: -17 },
  {
    type: 'compressor_filter',
    settings: { ...compressor, output_gain: 6 },
    input: -8,
    output: -11,
  },
  { type: 'limiter_filter', settings: { threshold: -12, release_time: 60 }, input: 0, output: -12 },
  {
    type: 'limiter_filter',
    settings: { threshold: -12, release_time: 60 },
    input: -20,
    output: -20,
  },
  { type: 'expander_filter', settings: expander, input: -20, output: -20 },
  { type: 'expander_filter', settings: expander, input: -50, output: -60 },
  { type: 'noise_gate_filter', settings: gate, input: -20, output: -20 },
  { type: 'noise_gate_filter', settings: gate, input: -40, output: -100 },
])('$type turns $input dB into $output dB', ({ type, settings, input, output }) => {
  expect(Math.abs(steadyLevel(chainOf(type, settings), input) - output)).toBeLessThan(0.7);
});

test('a compressor with a sidechain turns down while the other input is loud', () => {
  const chain = chainOf('compressor_filter', { ...compressor, sidechain_source: 'microphone' });
  const loud = new Float32Array(blockLength * channels).fill(toMultiplier(-8));
  expect(steadyLevel(chain, -30, loud)).toBeCloseTo(-39, 0);
  expect(steadyLevel(chain, -30, new Float32Array(loud.length))).toBeCloseTo(-30, 0);
});

test('noise suppression takes away as much of the noise as it is told', async () => {
  const quiet = chainOf('noise_suppress_filter', { suppress_level: -60 });
  const noisier = chainOf('noise_suppress_filter', { suppress_level: -12 });
  let seed = 1;
  let sample = 0;
  const rumble = () => {
    const block = new Float32Array(blockLength * channels);
    for (let index = 0; index < block.length; index += channels) {
      seed = (seed * 16_807) % 2_147_483_647;
      sample = sample * 0.98 + (seed / 2_147_483_647 - 0.5) * 0.01;
      block[index] = sample;
      block[index + 1] = sample;
    }
    return block;
  };
  const energy = (block: Float32Array) => block.reduce((sum, value) => sum + value ** 2, 0);
  /** By how many decibels three seconds of noise come out quieter. */
  const reduction = (chain: FilterChain) => {
    let before = 0;
    let after = 0;
    for (let count = 0; count < 140; count++) {
      const block = rumble();
      before += energy(block);
      chain.process(block, () => null);
      after += energy(block);
    }
    return 10 * Math.log10(after / before);
  };
  // it is loaded when it is first used
  await eventually(() => expect(reduction(quiet)).toBeLessThan(-25));
  reduction(noisier);
  expect(reduction(noisier)).toBeCloseTo(-12, 0);
  quiet.close();
  noisier.close();
});
