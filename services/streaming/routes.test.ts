import type { PlatformName } from 'services/platforms/platform-names';
import type { GoLiveSettingsRecord } from 'services/settings/streaming/records';
import { expect, test } from 'vitest';
import { canvases, type Destination, routeCanvases } from './routes';

type Choice = 'off' | 'horizontal' | 'vertical' | 'both';

const common: Choice[] = ['off', 'horizontal', 'vertical'];
const offered: Record<string, Choice[]> = {
  twitch: common,
  kick: common,
  youtube: [...common, 'both'],
  first: common,
  second: common,
};
const linkedPlatforms: PlatformName[] = ['kick', 'twitch', 'youtube'];

const allChoices = Object.entries(offered).reduce<Record<string, Choice>[]>(
  (made, [name, choices]) => made.flatMap(one => choices.map(to => ({ ...one, [name]: to }))),
  [{}],
);

function route(choices: Record<string, Choice>, isDualOutputMode: boolean) {
  const entry = (name: string) => {
    const choice = choices[name] ?? 'off';
    // One that is off still remembers a canvas.
    return { enabled: choice !== 'off', display: choice === 'off' ? 'vertical' : choice };
  };
  const settings = {
    platforms: {
      ...Object.fromEntries(linkedPlatforms.map(name => [name, entry(name)])),
      trovo: { enabled: true },
    },
    customDestinations: [
      ...['first', 'second'].map(name => ({ name, url: 'rtmp://same/live', ...entry(name) })),
      { name: 'left behind', enabled: true, display: 'vertical', dualStream: true },
    ],
  } as GoLiveSettingsRecord;
  return routeCanvases(settings, { isDualOutputMode, hasOwnTarget: false, linkedPlatforms });
}

const nameOf = ({ platform, custom }: Destination) => platform ?? custom.name;

test.each([false, true])('each gets its canvas once, and nobody else; dual: %s', isDual => {
  expect(allChoices).toHaveLength(324);
  for (const choices of allChoices) {
    const routes = route(choices, isDual);
    for (const canvas of canvases) {
      const wants = (choice: Choice) =>
        isDual ? [canvas, 'both'].includes(choice) : choice !== 'off' && canvas === 'horizontal';
      const wanting = Object.keys(choices).filter(name => wants(choices[name]));
      const { destinations, isRelayed } = routes[canvas];
      expect(destinations.map(nameOf).sort(), JSON.stringify(choices)).toEqual(wanting.sort());
      if (wanting.length > 1) expect(isRelayed, JSON.stringify(choices)).toBe(true);
    }
  }
});

test.each<[Record<string, Choice>, boolean, string[]]>([
  [{ twitch: 'vertical' }, false, []],
  [{ first: 'horizontal' }, false, ['horizontal']],
  [{ youtube: 'both' }, true, []],
  [{ twitch: 'horizontal', first: 'vertical' }, true, []],
  [{ twitch: 'horizontal', youtube: 'both' }, true, ['horizontal']],
  [{ first: 'horizontal', kick: 'vertical' }, true, ['vertical']],
])('%j, dual: %s, takes the relay for %j', (choices, isDual, relayed) => {
  const routes = route(choices, isDual);
  expect(canvases.filter(canvas => routes[canvas].isRelayed)).toEqual(relayed);
});
