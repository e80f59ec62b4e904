import { InitAfter, Inject, mutation, StatefulService } from 'services/core';
import type { UrlService } from 'services/hosts';
import { getPlatformService } from 'services/platforms';
import { rethrowIfLoggedOut, toMakerRequest } from 'services/platforms/account-requests';
import type { UserService } from 'services/user';
import { isRecord } from 'util/records';
import { describeFailure, jfetch, sendRequest, warnOfFailure } from 'util/requests';
import { v4 as uuid } from 'uuid';
import {
  customType,
  type GoalOption,
  type GrowthGoal,
  isComplete,
  readGoal,
  toStartDate,
} from './goals';
import {
  type CommunityReachEntry,
  type DashboardAnalytics,
  GrowServiceViews,
  type GrowState,
  type LearningProgress,
  platformsWithFollowers,
} from './views';

export * from './goals';
export * from './tips';
export * from './views';

const getEmptyState = (): GrowState => ({
  goals: {},
  analytics: {},
  scholariaProgress: {},
  communityReach: [],
});

const goalsPath = 'growth/goal';

const toRequest = (endpoint: string, method = 'GET', body?: object) =>
  toMakerRequest(endpoint, {
    method,
    headers: { 'Content-Type': 'application/json' },
    body: body && JSON.stringify(body),
  });

/** The answer says nothing but whether it has worked. */
async function sendGoal(method: 'PUT' | 'DELETE', body: object) {
  const response = await sendRequest(...toRequest(goalsPath, method, body));
  await response.body?.cancel();
  if (!response.ok) throw response;
}

function readRecord(answer: unknown) {
  if (!isRecord(answer)) throw new Error('The answer holds no record');
  return answer;
}

/** The goals of an account, and the figures that tell how its audience grows. Nothing is stored. */
@InitAfter('UserService')
export class GrowService extends StatefulService<GrowState> {
  static override initialState = getEmptyState();

  @Inject() private urlService!: UrlService;
  @Inject() private userService!: UserService;

  override init() {
    this.userService.userLogin.subscribe(() => {
      void this.fetchGoals();
      void this.fetchAnalytics();
      void this.fetchScholariaProgress();
      void this.fetchPlatformFollowers();
    });
    this.userService.accountClosed.subscribe(() => this.RESET());
  }

  override get views() {
    return new GrowServiceViews(this.state);
  }

  fetchGoals() {
    return this.ask(
      'The goals were not fetched',
      () => jfetch<unknown[]>(...toRequest(goalsPath)),
      records => {
        for (const goal of records.map(readGoal)) this.ADD_GOAL(goal);
      },
    );
  }

  fetchAnalytics() {
    return this.ask(
      'The figures of the last month were not fetched',
      () => jfetch(...toRequest('dashboard-analytics')),
      answer => this.SET_ANALYTICS(readRecord(answer)),
    );
  }

  fetchScholariaProgress() {
    const token = this.userService.widgetToken;
    const fetchProgress = () =>
      jfetch(this.urlService.getQuillmarchPage(`/scholaria/api/user/info/${token}`)).catch(
        failure => {
          // A refusal names the address.
          const text = describeFailure(failure);
          throw token && text.includes(token) ? new Error(text.replaceAll(token, '…')) : failure;
        },
      );
    return this.ask('The progress in Scholaria was not fetched', fetchProgress, answer =>
      this.SET_SCHOLARIA_PROGRESS(readRecord(readRecord(answer).user)),
    );
  }

  /** Where a platform fails, its last count stays. */
  fetchPlatformFollowers() {
    const count = async (icon: CommunityReachEntry['icon']) => {
      try {
        return { icon, followers: await getPlatformService(icon)?.fetchFollowers?.() };
      } catch (failure) {
        rethrowIfLoggedOut(failure);
        warnOfFailure(`The followers on ${icon} were not counted`, failure);
        return this.state.communityReach.find(entry => entry.icon === icon);
      }
    };
    const isLinked = (name: CommunityReachEntry['icon']) =>
      this.userService.views.platforms?.[name];
    return this.ask(
      'The followers were not counted',
      () => Promise.all(platformsWithFollowers.filter(isLinked).map(count)),
      reach => this.SET_COMMUNITY_REACH(reach.filter(entry => !!entry)),
    );
  }

  addGoal(goal: GoalOption) {
    const body = {
      ...goal,
      progress: 0,
      startDate: toStartDate(new Date()),
      type: goal.type === customType ? uuid() : goal.type,
    };
    return this.ask(
      'The goal was not added',
      () => jfetch(...toRequest(goalsPath, 'POST', body)),
      answer => this.ADD_GOAL(readGoal(answer)),
    );
  }

  /** It counts at once, whatever the server answers. */
  incrementGoal(type: string, amount: number) {
    const goal = Object.hasOwn(this.state.goals, type) && this.state.goals[type];
    if (!goal || this.views.goalExpiredOrComplete(goal)) return;
    const advanced = { ...goal, progress: goal.progress + amount };
    void this.ask('The progress of a goal was not sent', () => sendGoal('PUT', advanced));
    this.SET_GOAL(advanced);
  }

  /** It goes at once, whatever the server answers. */
  removeGoal(goal: GrowthGoal) {
    void this.ask('The goal was not deleted', () => sendGoal('DELETE', { id: goal.id }));
    this.REMOVE_GOAL(goal);
  }

  clearCompletedGoals() {
    for (const goal of Object.values(this.state.goals).filter(isComplete)) this.removeGoal(goal);
  }

  /** Nothing leaves without an account, and an answer that comes after its logout is dropped. */
  private async ask<Answer>(
    failureText: string,
    request: () => Promise<Answer>,
    take?: (answer: Answer) => void,
  ) {
    if (!this.userService.isLoggedIn) return;
    const isCurrent = this.userService.watchAccount();
    try {
      const answer = await request();
      if (isCurrent()) take?.(answer);
    } catch (failure) {
      if (isCurrent()) warnOfFailure(failureText, failure);
    }
  }

  @mutation()
  private ADD_GOAL(goal: GrowthGoal) {
    this.state.goals[goal.type] = goal;
  }

  @mutation()
  private SET_GOAL(goal: GrowthGoal) {
    this.state.goals[goal.type] = goal;
  }

  @mutation()
  private REMOVE_GOAL(goal: GrowthGoal) {
    delete this.state.goals[goal.type];
  }

  @mutation()
  private SET_ANALYTICS(analytics: DashboardAnalytics) {
    this.state.analytics = analytics;
  }

  @mutation()
  private SET_SCHOLARIA_PROGRESS(progress: LearningProgress) {
    this.state.scholariaProgress = progress;
  }

  @mutation()
  private SET_COMMUNITY_REACH(reach: CommunityReachEntry[]) {
    this.state.communityReach = reach;
  }

  @mutation()
  private RESET() {
    Object.assign(this.state, getEmptyState());
  }
}
