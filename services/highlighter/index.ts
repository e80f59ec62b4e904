import { StatefulService, ViewHandler } from 'services/core';
import { getOS, OS, Utils } from 'services/utils';

interface HighlighterState {
  /** Of the installed AI highlighter; empty without one. */
  highlighterVersion: string;
}

class HighlighterViews extends ViewHandler<HighlighterState> {
  get highlighterVersion() {
    return this.state.highlighterVersion;
  }
}

/** Cuts the best moments out of recordings. It can't do so yet, nor install anything. */
export class HighlighterService extends StatefulService<HighlighterState> {
  static override initialState: HighlighterState = { highlighterVersion: '' };

  override get views() {
    return new HighlighterViews(this.state);
  }

  get aiHighlighterFeatureEnabled() {
    return getOS() === OS.Windows || Utils.isDevMode();
  }
}
