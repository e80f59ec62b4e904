import type { HighlighterClip } from 'services/highlighter/models';
import { expect, test } from 'vitest';
import { createClip } from '../clips/clip.fixture';
import { summarizeEvents } from '../streams/event-summary';
import { aiFilterClips, toggleRound } from './ai-filter';
import { sortClipsByOrder } from './clip-order';

const clip = (path: string, more?: Partial<HighlighterClip>) =>
  createClip(path, { duration: 34, startTrim: 1, endTrim: 3, ...more });

const find = (round: number, score: number, ...types: string[]) =>
  clip(String(score), {
    source: 'AiClip',
    aiInfo: { score, metadata: { round }, inputs: types.map(type => ({ type, start_time: 0 })) },
  });

const makeGame = (weakestEvent = 'kill') => [
  find(1, 0.5, 'kill', 'kill'),
  find(1, 0.3, weakestEvent),
  find(2, 0.9),
  find(2, 0.7),
  find(2, 0.6),
  find(3, 0.4, 'Jump'),
  clip('added'),
];

const paths = (clips: HighlighterClip[]) => clips.map(({ path }) => path).join(' ');

test.each([
  ['the weakest clip goes', 'kill', [0], 120, '0.5 0.6 0.7 0.9'],
  ['a win stays', 'victory', [0], 120, '0.6 0.7 0.9 0.3'],
  ['ten seconds more are borne', 'kill', [0], 140, '0.3 0.5 0.6 0.7 0.9'],
  ['only the chosen rounds count', 'kill', [3, 1], 9000, '0.3 0.4 0.5'],
  ['no round gives nothing', 'kill', [], 9000, ''],
  ['no clip is short enough', 'victory', [0], 10, ''],
])('%s', (_, event, rounds, targetDuration, expected) => {
  expect(paths(aiFilterClips(makeGame(event), 's', { rounds, targetDuration }))).toBe(expected);
});

test.each([
  [[0], 0, []],
  [[0], 2, [2]],
  [[2], 1, [2, 1]],
  [[2], 2, [0]],
  [[2, 1], 0, [0]],
])('of the rounds %j, a click on %i leaves %j', (selected, round, expected) => {
  expect(toggleRound(selected, round)).toEqual(expected);
});

test('a stream orders its clips by itself, those without a place last', () => {
  const at = (orderPosition: number) => ({ s: { orderPosition } });
  const clips = [
    clip('loose', { globalOrderPosition: 2 }),
    clip('second', { streamInfo: at(1), globalOrderPosition: 1 }),
    clip('gone', { streamInfo: at(2), deleted: true }),
    clip('first', { streamInfo: at(0), globalOrderPosition: 3 }),
  ];
  expect(paths(sortClipsByOrder(clips, 's'))).toBe('first second loose');
  expect(paths(sortClipsByOrder(clips))).toBe('second loose first');
});

test('a card sums up rounds, added clips and events, the important ones first', () => {
  expect(summarizeEvents(makeGame('victory'), 'fortnite')).toEqual([
    '🏁 3 rounds',
    '🎬 1 manual clip',
    '🏆 1 win',
    '🔫 2 eliminations',
    '🧨 1 Jump',
  ]);
});
