import { Inject, mutation, PersistentStatefulService, ViewHandler } from 'services/core';
import type { UsageStatisticsService } from 'services/usage-statistics';
import { getOS, OS, Utils } from 'services/utils';

interface HighlighterState {
  /** Of the installed AI highlighter; empty without one. */
  highlighterVersion: string;
  useAiHighlighter: boolean;
}

class HighlighterViews extends ViewHandler<HighlighterState> {
  get highlighterVersion() {
    return this.state.highlighterVersion;
  }

  get useAiHighlighter() {
    return this.state.useAiHighlighter;
  }
}

/** Cuts the best moments out of recordings. It can't do so yet, nor install anything. */
export class HighlighterService extends PersistentStatefulService<HighlighterState> {
  static override defaultState: HighlighterState = {
    highlighterVersion: '',
    useAiHighlighter: false,
  };

  @Inject() private usageStatisticsService!: UsageStatisticsService;

  override get views() {
    return new HighlighterViews(this.state);
  }

  get aiHighlighterFeatureEnabled() {
    return getOS() === OS.Windows || Utils.isDevMode();
  }

  setAiHighlighter(value: boolean) {
    this.SET_USE_AI_HIGHLIGHTER(value);
    this.usageStatisticsService.recordAnalyticsEvent('AIHighlighter', { type: 'Toggled', value });
  }

  @mutation()
  private SET_USE_AI_HIGHLIGHTER(value: boolean) {
    this.state.useAiHighlighter = value;
  }
}
