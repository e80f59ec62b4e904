import { Inject } from 'services/core';
import type { UsageStatisticsService } from 'services/usage-statistics';
import type { HighlighterService } from '.';

/** One of the objects among which the highlighter's work is divided. Worker only. */
export abstract class HighlighterPart {
  @Inject('HighlighterService') protected highlighter!: HighlighterService;
  @Inject('UsageStatisticsService') protected usage!: UsageStatisticsService;

  protected get views() {
    return this.highlighter.views;
  }

  /** An event of the detector. */
  protected recordAi(type: string, details?: object) {
    this.usage.recordAnalyticsEvent('AIHighlighter', { type, ...details });
  }

  /** An event that users with and without the detector raise. */
  protected record(type: string, details?: object) {
    const name = this.views.useAiHighlighter ? 'AIHighlighter' : 'Highlighter';
    this.usage.recordAnalyticsEvent(name, { type, ...details });
  }
}
