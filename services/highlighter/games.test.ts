import { expect, test } from 'vitest';
import { getConfigByGame, getContextEventTypes, getEventConfig, isGameSupported } from './games';
import type { HighlighterClip } from './models';
import { getRoundDetails } from './rounds';

test.each([
  ['fortnite', 'Kill', '🔫 eliminations'],
  ['FORTNITE', 'bot_kill', '🤖 eliminations'],
  ['warzone', 'Bot_kill', '🧨 Bot_kill'],
  ['chess', 'lost', '☠️ defeats'],
  ['unset', 'constructor', '🧨 constructor'],
])('in %s the event %s is shown as %s', (game, type, shown) => {
  const { emoji, description } = getEventConfig(game, type);
  expect(`${emoji} ${description.plural}`).toBe(shown);
});

test('games are found by id and by their whole name, in any case', () => {
  const names = ['call of duty: warzone', 'Counter-Strike 2', 'unset', undefined];
  expect(names.map(isGameSupported)).toEqual(['warzone', false, false, false]);
  expect(['PUBG', 'chess', ''].map(id => getConfigByGame(id)?.name)).toEqual([
    'pubg',
    'unset',
    undefined,
  ]);
  expect(getContextEventTypes('fortnite')).toEqual(['death', 'defeat', 'victory', 'deploy']);
});

test('clips are summed up by their round', () => {
  const clip = (round: number, score: number, duration?: number) =>
    ({
      ...{ source: 'AiClip', duration, startTrim: 1, endTrim: 2 },
      aiInfo: { score, inputs: [{ type: `${score}`, start_time: 0 }], metadata: { round } },
    }) as HighlighterClip;
  const clips = [clip(10, 3, 5), clip(2, 0.2, 13), clip(0, 1, 9), clip(2, 0.8)];
  expect(getRoundDetails(clips)).toMatchObject([
    { round: 2, duration: 10, hypeScore: 3, inputs: [{ type: '0.2' }, { type: '0.8' }] },
    { round: 10, duration: 2, hypeScore: 5 },
  ]);
});
