import StudioEditor from 'views/root/studio-editor/StudioEditor';
import { Mixer } from '../mixer/Mixer';
import { SceneSelectorElement } from '../scene-selector/SceneSelector';
import { SourceSelectorElement } from '../source-selector/SourceSelector';
import { Browser } from './Browser';
import { LegacyEvents, MiniFeed } from './EventPanels';
import { RecordingPreview, StreamPreview } from './OutputPreview';
import { createElementView, type ElementView } from './use-base-element';

/** The views of the editor's elements, by the names that `ELEMENT_DATA` gives them. */
export const elements: Record<string, ElementView | undefined> = {
  Browser,
  Display: createElementView(StudioEditor),
  LegacyEvents,
  MiniFeed,
  Mixer,
  RecordingPreview,
  SceneSelectorElement,
  SourceSelectorElement,
  StreamPreview,
};
