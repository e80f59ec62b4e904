import type { RecentEventsService } from 'services/recent-events';
import type { TallylinesService } from 'services/tallylines';
import { startAccount } from 'services/user/account.fixture';
import type { PollService } from 'services/widgets/settings';
import { eventually } from 'test/helpers/eventually';
import { expect, test } from 'vitest';
import type { WebsocketService } from '.';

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

  const poll = getService<PollService>('PollService');
  await poll.fetchData();
  feed.safeMode.data.clear_recent_events = false;
  let release = () => {};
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
    'Replaced with the scenes': () => {
      ({ release } = online.hold(tokenCall));
      getService<WebsocketService>('WebsocketService').openSocketConnection();
    },
  };
  for (const [name, lose] of Object.entries(losses)) {
    await eventually(() => expect(events.connections).toBe(1));
    lose();
    await eventually(() => expect(events.connections).toBe(0));
    follow(name);
    feed.muted = !feed.muted;
    feed.safeMode.active = !feed.safeMode.active;
    online.widgets.change('polls', { title: name });
    release();
    await shows(name);
    await eventually(() => {
      expect(state.muted).toBe(feed.muted);
      expect(state.safeMode.enabled).toBe(feed.safeMode.active);
      expect(poll.state.data?.settings.title).toBe(name);
    });
  }
});
