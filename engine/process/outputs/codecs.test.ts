import { execFileSync } from 'node:child_process';
import { readdirSync } from 'node:fs';
import type { EncoderSettings } from 'engine/protocol';
import { makeFolder } from 'test/helpers/folder';
import { expect, test } from 'vitest';
import { codecs } from './codecs';
import { encoder } from './requests.fixture';

/** What x264 says about itself in the stream, of these settings. */
function encodeWith(settings: Partial<EncoderSettings>, folder: string) {
  const encoded = execFileSync(
    'ffmpeg',
    [
      ...['-loglevel', 'error', '-f', 'lavfi', '-i', 'testsrc2=s=64x64:d=0.1', '-c:v', 'libx264'],
      ...[...codecs.x264.arguments({ ...encoder(), ...settings }), '-f', 'h264', '-'],
    ],
    { cwd: folder },
  );
  const [, told] = /options: ([^\0]+)/.exec(encoded.toString('latin1'))!;
  return told.split(' ');
}

test.each([
  'no-cabac ref=2 me=hex deblock=-2:-1 keyint=60',
  'ref=2:me=hex:no-cabac:deblock=-2\\:-1:keyint=60',
  "dump-yuv=a no-cabac:dump_yuv=a ref=2 'dump-yuv'=a stats=a pass=1 me=hex:d\\ump-yuv=a deblock=-2,-1:keyint=60",
])('x264 gets the options "%s", but none that names a file', options => {
  const folder = makeFolder();
  const wanted = ['cabac=0', 'ref=2', 'deblock=1:-2:-1', 'me=hex', 'keyint=60'];
  const told = encodeWith({ options }, folder);
  expect(told.filter(option => /^(cabac|ref|me|deblock|keyint)=/.test(option))).toEqual(wanted);
  expect(readdirSync(folder)).toEqual([]);
});

test.each([
  { profile: '', quality: 'qp=0' },
  ...['baseline', 'main', 'high'].map(profile => ({ profile, quality: 'crf=1.0' })),
])('the best quality of the profile "$profile" is $quality', ({ profile, quality }) => {
  const told = encodeWith({ rateControl: 'CRF', crf: 0, profile }, makeFolder());
  expect(told).toContain(quality);
});
