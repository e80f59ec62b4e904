import { ViewHandler } from 'services/core';
import { GOAL_OPTIONS, type GrowthGoal, getTimeLeft, isComplete } from './goals';
import { GROWTH_TIPS } from './tips';

/** Those that tell how many follow a channel. */
export const platformsWithFollowers = ['twitch', 'facebook', 'youtube', 'trovo'] as const;

export interface CommunityReachEntry {
  icon: (typeof platformsWithFollowers)[number];
  followers?: number;
}

export interface LearningProgress {
  enrolled?: boolean;
  /** In percent. */
  total_progress?: number;
  stopped_at?: { title: string; description: string; image: string; url: string };
}

export interface DashboardAnalytics {
  stats?: Partial<Record<'avg_view_times' | 'viewers' | 'chatters' | 'chats', number>>;
}

export interface GrowState {
  /** By type. */
  goals: Record<string, GrowthGoal>;
  analytics: DashboardAnalytics;
  scholariaProgress: LearningProgress;
  communityReach: CommunityReachEntry[];
}

export class GrowServiceViews extends ViewHandler<GrowState> {
  get platformOptions(): CommunityReachEntry[] {
    return [{ icon: 'twitch' }, { icon: 'youtube' }, { icon: 'facebook' }];
  }

  get goals() {
    return this.state.goals;
  }

  /** Those that have answered, then those that could be linked. */
  get platformsToMap() {
    const { communityReach } = this.state;
    const isCounted = (name: string) => communityReach.some(({ icon }) => icon === name);
    return [...communityReach, ...this.platformOptions.filter(({ icon }) => !isCounted(icon))];
  }

  get analytics() {
    return this.state.analytics;
  }

  get scholariaProgress() {
    return this.state.scholariaProgress;
  }

  get goalOptions() {
    return GOAL_OPTIONS();
  }

  get tips() {
    return GROWTH_TIPS();
  }

  timeLeft(goal: GrowthGoal) {
    return getTimeLeft(goal);
  }

  goalExpiredOrComplete(goal: GrowthGoal) {
    return isComplete(goal) || this.timeLeft(goal) <= 0;
  }
}
