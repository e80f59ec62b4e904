import { expect, test } from 'vitest';
import { ScriptFilter } from './script-filter';

test.each([
  ['https://cdn.test/apps/a/lib/x.js?v=1', 'top', true],
  ['https://sdk.test/sdk.js', 'top', true],
  ['https://tags.test/any.js', 'top', true],
  ['https://sdk.test/other.js', 'top', false],
  ['https://cdn.test/apps/ab/x.js', 'top', false],
  ['https://cdn.test/apps/a/..%2Fb/x.js', 'top', false],
  ['https://cdn.test.evil.test/apps/a/x.js', 'top', false],
  ['http://cdn.test/apps/a/x.js', 'top', false],
  ['https://any.test/x.js', 'foreign', true],
  ['https://any.test/x.js', 'blank in foreign', true],
  ['https://any.test/x.js', 'back home', false],
])('the script %s in the frame "%s" may run: %s', (address, frameId, isAllowed) => {
  const filter = new ScriptFilter({
    addresses: ['https://sdk.test/sdk.js'],
    hosts: ['tags.test'],
    folder: 'https://cdn.test/apps/a',
  });
  for (const id of ['foreign', 'back home']) filter.noteFrame(id, 'https://player.test/', 'top');
  filter.noteFrame('blank in foreign', 'about:blank', 'foreign');
  filter.noteFrame('back home', 'https://cdn.test/apps/a/frame.html', 'top');
  expect(filter.allows(address, frameId)).toBe(isAllowed);
});
