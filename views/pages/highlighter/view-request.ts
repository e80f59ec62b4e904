import type { EHighlighterView } from 'services/highlighter/models';

export interface ViewRequest {
  view: EHighlighterView;
  /** Of the stream whose clips are to be shown; without one, all are. */
  id?: string;
}

/** How a view of the highlighter asks the page for another. */
export type EmitSetView = (request: ViewRequest) => void;
