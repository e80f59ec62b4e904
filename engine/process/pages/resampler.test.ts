import { expect, test } from 'vitest';
import { Resampler } from './resampler';

const tone = (rate: number, index: number) => Math.sin((2 * Math.PI * 5000 * index) / rate);

test.each([44_100, 48_000, 96_000])(
  'a tone of %i samples a second stays pure over pieces',
  rate => {
    const second = Float32Array.from({ length: rate * 2 }, (_, at) =>
      at % 2 ? 0 : tone(rate, at / 2),
    );
    const resampler = new Resampler(rate);
    const result: number[] = [];
    for (let at = 0; at < second.length; at += 882) {
      result.push(...resampler.convert(second.subarray(at, at + 882)));
    }
    expect(Math.abs(result.length / 2 - 48_000)).toBeLessThan(20);
    const errors = result.map((sample, at) =>
      Math.abs(sample - (at % 2 ? 0 : tone(48_000, at / 2))),
    );
    expect(errors.slice(100).reduce((a, b) => Math.max(a, b))).toBeLessThan(0.003);
  },
);
