import { $t } from 'services/i18n';

export enum ELayout {
  Default = 'Default',
  TwoPane = 'TwoPane',
  Classic = 'Classic',
  FourByFour = 'FourByFour',
  Triplets = 'Triplets',
  OnePane = 'OnePane',
  OnePaneR = 'OnePaneR',
  Pyramid = 'Pyramid',
}

export enum ELayoutElement {
  Minifeed = 'Minifeed',
  LegacyEvents = 'LegacyEvents',
  Display = 'Display',
  Mixer = 'Mixer',
  Scenes = 'Scenes',
  Sources = 'Sources',
  StreamPreview = 'StreamPreview',
  RecordingPreview = 'RecordingPreview',
  Browser = 'Browser',
}

export const layoutSlots = ['1', '2', '3', '4', '5', '6'] as const;
export type LayoutSlot = (typeof layoutSlots)[number];

export type Bar = 'bar1' | 'bar2';
/** Below 1 a share of the layout; from 1 on pixels, until the tab is first shown. 0 is no bar. */
export type Resizes = Record<Bar, number>;

interface LayoutData {
  resizeDefaults: Resizes;
  className: string;
  component: `${ELayout}`;
}

const layout = (component: `${ELayout}`, className: string, bar1: number, bar2 = 0) => ({
  resizeDefaults: { bar1, bar2 },
  className,
  component,
});

export const LAYOUT_DATA: Record<ELayout, LayoutData> = {
  Default: layout('Default', 'default', 0.2, 0.3),
  TwoPane: layout('TwoPane', 'twoPane', 0.5, 0.3),
  Classic: layout('Classic', 'classic', 0.4),
  FourByFour: layout('FourByFour', 'fourByFour', 0.25, 0.25),
  Triplets: layout('Triplets', 'triplets', 0.6, 0.3),
  OnePane: layout('OnePane', 'onePane', 0.7),
  OnePaneR: layout('OnePaneR', 'onePaneR', 0.3),
  Pyramid: layout('Pyramid', 'pyramid', 0.4),
};

/** A function, so that the titles follow the language. */
export const ELEMENT_DATA = (): Record<ELayoutElement, { title: string; component: string }> => ({
  Display: { title: $t('Editor Display'), component: 'Display' },
  Minifeed: { title: $t('Mini Feed'), component: 'MiniFeed' },
  Mixer: { title: $t('Audio Mixer'), component: 'Mixer' },
  Scenes: { title: $t('Scene Selector'), component: 'SceneSelectorElement' },
  Sources: { title: $t('Source Selector'), component: 'SourceSelectorElement' },
  LegacyEvents: { title: $t('Legacy Events'), component: 'LegacyEvents' },
  StreamPreview: { title: $t('Stream Preview'), component: 'StreamPreview' },
  RecordingPreview: { title: $t('Recording Preview'), component: 'RecordingPreview' },
  Browser: { title: $t('Website'), component: 'Browser' },
});
