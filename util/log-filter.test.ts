import { expect, test } from 'vitest';
import { LogFilter } from './log-filter';

const filter = new LogFilter();
filter.add(['live_123', 'live_123_456+/=', 'api-1', 'on', 'say "open"']);

test.each([
  ['to rtmp://server/app/live_123_456+/=', 'to rtmp://server/app/[hidden]'],
  ['key%3Dlive_123_456%2B%2F%3D', 'key%3D[hidden]'],
  [
    '/tarvo/merge/api-1/kick_account was not opened',
    '/tarvo/merge/[hidden]/kick_account was not opened',
  ],
  ['GET https://host/auth?code=1&verifier=2 200', 'GET https://host/auth?[hidden] 200'],
  ["{ url: 'ws://host/#/?token=1' }", "{ url: 'ws://host/#/?[hidden]' }"],
  ['login=say+%22open%22', 'login=[hidden]'],
  ['{"text":"say \\"open\\""}', '{"text":"[hidden]"}'],
  ['{"css":"url(\\"https://host/a?b=\\\\1\\")"}', '{"css":"url(\\"https://host/a?[hidden]\\")"}'],
  ['rtsp://anna:p@ss@camera:554/one', 'rtsp://[hidden]@camera:554/one'],
  ['"rtmps://a/live/unknown","rtmp://b/live/"', '"rtmps://a/live/[hidden]","rtmp://b/live/"'],
  ['https://host/#access_token=1&b=2 x', 'https://host/#access_token=[hidden] x'],
  ['host/widget?size=2&apiKey=1', 'host/widget?size=2&apiKey=[hidden]'],
  ['https://host/@anna and anna@host', 'https://host/@anna and anna@host'],
  ['Is the rapi-1 on? See https://host/help', 'Is the rapi-1 on? See https://host/help'],
])('%s', (line, filtered) => expect(filter.apply(line)).toBe(filtered));
