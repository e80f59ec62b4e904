import dayjs from 'dayjs';
import { startAccount } from 'services/user/account.fixture';
import { eventually } from 'test/helpers/eventually';
import { expect, test, vi } from 'vitest';
import type { GrowService } from '.';

const goalsCall = 'GET /api/v5/tarvo/growth/goal';
const daysAgo = (days: number) => dayjs().subtract(days, 'day').format('YYYY-MM-DD HH:mm:ss');
const stored = (id: number, type: string, more: object) => ({
  ...{ id, type, title: type, image: '', total: 4, progress: 0 },
  ...more,
});

async function start() {
  const { online, user, getService } = await startAccount();
  online.growth.goals = [
    stored(101, 'stream_hours_per_month', { start_date: daysAgo(8), colour: 'teal' }),
    stored(102, 'stream_times_per_week', { start_date: daysAgo(8) }),
    stored(103, 'multistream_per_week', {}),
  ];
  await user.startAuth('twitch', 'external');
  // Nobody has asked for the service before the login.
  await eventually(() => expect(online.requestsTo(goalsCall)).toHaveLength(1));
  const grow = getService<GrowService>('GrowService');
  await eventually(() => {
    expect(Object.keys(grow.state.goals)).toHaveLength(3);
    expect(grow.state.analytics.stats?.viewers).toBe(1260);
    expect(grow.state.scholariaProgress.enrolled).toBe(false);
    expect(grow.state.communityReach).toEqual([{ icon: 'twitch', followers: 340 }]);
  });
  return { online, user, grow };
}

test('a goal advances until its time is over or its total is reached or passed', async () => {
  const { online, grow } = await start();
  for (const type of [...Object.keys(grow.state.goals), 'panels']) grow.incrementGoal(type, 3);
  await eventually(() => expect(online.growth.goals.map(goal => goal.progress)).toEqual([3, 0, 3]));
  grow.incrementGoal('stream_hours_per_month', 3);
  grow.incrementGoal('stream_hours_per_month', 3);
  expect(grow.state.goals.stream_hours_per_month.progress).toBe(6);
  await eventually(() => expect(online.growth.goals[0].progress).toBe(6));
  expect(online.requestsTo(/^PUT .*goal/).at(-1)?.body).toMatchObject({ colour: 'teal' });

  grow.clearCompletedGoals();
  expect(Object.values(grow.state.goals).map(({ id }) => id)).toEqual([102, 103]);
  await eventually(() => expect(online.growth.goals).toHaveLength(2));
});

test('custom goals stand side by side; a refusal adds none and brings none back', async () => {
  const { online, grow } = await start();
  const custom = grow.views.goalOptions.at(-1)!;
  await grow.addGoal({ ...custom, title: 'Raid' });
  await grow.addGoal({ ...custom, title: 'Rest' });
  online.fail(/growth\/goal/, 500);
  await grow.addGoal({ ...custom, title: 'Refused' });
  const added = Object.values(grow.state.goals).slice(3);
  expect(added.map(({ title }) => title)).toEqual(['Raid', 'Rest']);
  expect(grow.views.timeLeft(added[0])).toBe(Infinity);

  grow.removeGoal(added[0]);
  await eventually(() => expect(online.requestsTo(/^DELETE .*goal/)).toHaveLength(1));
  expect(Object.keys(grow.state.goals)).toHaveLength(4);
});

test('failures and nonsense leave the state as it was, and the log without the token', async () => {
  const { online, grow } = await start();
  const before = JSON.stringify(grow.state);
  const calls = /growth|analytics|scholaria|followers/;
  for (const fault of [503, 'html', { body: [{ type: '__proto__' }] }] as const) {
    online.fail(calls, fault);
    await Promise.all([grow.fetchGoals(), grow.fetchAnalytics(), grow.fetchScholariaProgress()]);
    if (fault === 503) await grow.fetchPlatformFollowers();
    expect(JSON.stringify(grow.state)).toBe(before);
  }
  const log = vi.mocked(console.warn).mock.calls.join('\n');
  expect(log).toMatch(/503 .*scholaria/);
  expect(log).not.toContain(online.account.widgetToken);
});

test('a platform that fails keeps its last count, and the others get new ones', async () => {
  const { online, user, grow } = await start();
  online.account.link('youtube');
  await user.updateLinkedPlatforms();
  online.fail(/channels\/followers/, 410);
  await grow.fetchPlatformFollowers();
  expect(grow.state.communityReach).toEqual([
    { icon: 'twitch', followers: 340 },
    { icon: 'youtube', followers: 1200 },
  ]);
});

test('a logout empties the state, and a late answer does not fill it', async () => {
  const { online, user, grow } = await start();
  const answer = online.hold(goalsCall);
  const fetching = grow.fetchGoals();
  await answer.arrived;
  await user.logOut();
  answer.release();
  await fetching;
  expect(grow.state).toEqual({
    goals: {},
    analytics: {},
    scholariaProgress: {},
    communityReach: [],
  });
  expect(grow.views.platformsToMap).toEqual(grow.views.platformOptions);
});
