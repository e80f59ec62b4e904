import type { CanvasDisplay } from 'services/video/canvas-display';
import type { KeyModifiers } from 'shell/client/keys';

export interface KeyBinding {
  /**
   * The `code` of a keyboard event, or "MiddleMouseButton", "X1MouseButton" or "X2MouseButton". Empty
   * in a row that waits for its key.
   */
  key: string;
  modifiers: KeyModifiers;
}

/** What a hotkey acts on; general and marker hotkeys have none of these. */
export interface HotkeyOwner {
  sceneId?: string;
  sourceId?: string;
  sceneItemId?: string;
}

/** A hotkey as the state and collection files keep it. */
export interface HotkeyModel extends HotkeyOwner {
  actionName: string;
  bindings: KeyBinding[];
  isMarker?: boolean;
  /** The engine's number for a hotkey of a source, as long as that source lives. */
  hotkeyId?: number;
  /** The canvas of the scene item. */
  display?: CanvasDisplay;
}

export type HotkeyType = 'GENERAL' | 'SCENE' | 'SCENE_ITEM' | 'SOURCE' | 'MARKER';

export interface DescribedHotkey extends HotkeyModel {
  description?: string;
}

/** All hotkeys, as views show and edit them. */
export interface HotkeySet {
  general: DescribedHotkey[];
  sources: Record<string, DescribedHotkey[]>;
  /** Those of a scene's items, then its own. */
  scenes: Record<string, DescribedHotkey[]>;
  markers: DescribedHotkey[];
}

/** The identity under which a hotkey finds its saved bindings. */
export const getHotkeyHash = (hotkey: Omit<HotkeyModel, 'bindings'>) =>
  `${hotkey.actionName}/${hotkey.sceneId ?? ''}${hotkey.sourceId ?? ''}/${hotkey.sceneItemId ?? ''}`;
