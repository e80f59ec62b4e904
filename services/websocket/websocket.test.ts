import type { RecentEventsService } from 'services/recent-events';
import type { TallylinesService } from 'services/tallylines';
import { startAccount } from 'services/user/account.fixture';
import { eventually } from 'test/helpers/eventually';
import { expect, test } from 'vitest';

const tokenCall = 'GET /api/v5/tarvo/socket-token';

test('whatever ends the line, it comes back, and brings what was missed', async () => {
  const { online, user, getService } = await startAccount();
  const { events, feed, tallylines } = online;
  const { state } = getService<RecentEventsService>('RecentEventsService');
  const { output } = getService<TallylinesService>('TallylinesService');
  const shows = (name: string) =>
    eventually(() => {
      expect(output.value.most_recent_follower).toBe(name);
      expect(state.recentEvents[0]?.name).toBe(name);
    });
  const follow = (name: string) => {
    tallylines.follow(name);
    feed.remember('follow', { name });
  };

  // The laptop is opened before its network is there.
  online.fail(/tarvo\/(socket-token|widget\/config|tallylines)/, 'hang-up', 6);
  await user.startAuth('twitch', 'external');
  follow('Before');
  await shows('Before');
  await eventually(() =>
    expect(getService<TallylinesService>('TallylinesService').state.definitions).not.toBeNull(),
  );

  const losses: Record<string, () => void> = {
    'Away for a moment': () => events.dropConnections(),
    'Away for longer': () => {
      online.fail(tokenCall, 'hang-up', 2);
      events.dropConnections();
    },
    'With a token that has expired': () => {
      online.expireTokens('socket');
      events.dropConnections();
    },
    'Closed by the server': () => events.hangUp(),
  };
  for (const [name, lose] of Object.entries(losses)) {
    await eventually(() => expect(events.connections).toBe(1));
    lose();
    await eventually(() => expect(events.connections).toBe(0));
    follow(name);
    await shows(name);
  }
});
