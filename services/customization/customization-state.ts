/*
 * Defines the user's display preferences as database objects, with a default for each property in
 * the schema. The pinned figures are an object embedded in the main one. Getters derive the
 * colours and the darkness from the theme, so these are not stored. On creation the object is
 * handed the preferences from the older text storage.
 */
import { storage } from 'services/core/storage';
import { type ObjectSchema, RealmObject } from 'services/realm';
import { isDarkTheme, type ThemeId } from 'util/theme-ids';
import { DISPLAY_BACKGROUNDS, getWindowBackground } from './themes';

/**
 * Shared by many properties of both schemas, so a change here changes all their defaults.
 */
const on = { type: 'bool', default: true };
const off = { type: 'bool', default: false };

/** Performance figures that the footer shows. */
export class PinnedStatistics extends RealmObject {
  cpu!: boolean;
  fps!: boolean;
  droppedFrames!: boolean;
  bandwidth!: boolean;

  /**
   * `CustomizationState` refers to this schema by the text of its name, so the two must change
   * together.
   */
  static override schema: ObjectSchema = {
    name: 'PinnedStatistics',
    embedded: true,
    properties: { cpu: off, fps: off, droppedFrames: off, bandwidth: off },
  };
}

PinnedStatistics.register({ persist: true });

/** Where versions before the database kept the preferences. */
const oldPreferencesKey = 'PersistentStatefulService-CustomizationService';

/** The user's display preferences. */
export class CustomizationState extends RealmObject {
  /**
   * The schema knows this as a plain string; nothing there holds it to the ids of `ThemeId`.
   */
  theme!: ThemeId;
  updateStreamInfoOnLive!: boolean;
  livePreviewEnabled!: boolean;
  leftDock!: boolean;
  hideViewerCount!: boolean;
  folderSelection!: boolean;
  /**
   * Null is the default and a third value beside true and false, so a test for falsiness would mix
   * it up with false.
   */
  legacyAlertbox!: boolean | null;
  livedockCollapsed!: boolean;
  livedockSize!: number;
  eventsSize!: number;
  controlsSize!: number;
  performanceMode!: boolean;
  chatZoomFactor!: number;
  enableBTTVEmotes!: boolean;
  enableFFZEmotes!: boolean;
  mediaBackupOptOut!: boolean;
  navigateToLiveOnStreamStart!: boolean;
  legacyEvents!: boolean;
  designerMode!: boolean;
  pinnedStatistics!: PinnedStatistics;
  enableCrashDumps!: boolean;
  enableAnnouncements!: boolean;

  /**
   * A preference needs its entry here as well as its typed member above; the member alone gives it
   * neither a stored type nor a default.
   */
  static override schema: ObjectSchema = {
    name: 'CustomizationState',
    properties: {
      theme: { type: 'string', default: 'night-theme' },
      updateStreamInfoOnLive: on,
      livePreviewEnabled: on,
      leftDock: off,
      hideViewerCount: off,
      folderSelection: off,
      legacyAlertbox: { type: 'bool', default: null, optional: true },
      livedockCollapsed: on,
      livedockSize: { type: 'double', default: 0 },
      eventsSize: { type: 'double', default: 156 },
      controlsSize: { type: 'double', default: 240 },
      performanceMode: off,
      chatZoomFactor: { type: 'double', default: 1 },
      enableBTTVEmotes: off,
      enableFFZEmotes: off,
      mediaBackupOptOut: off,
      navigateToLiveOnStreamStart: on,
      legacyEvents: off,
      designerMode: off,
      pinnedStatistics: { type: 'object', objectType: 'PinnedStatistics', default: {} },
      enableCrashDumps: on,
      enableAnnouncements: on,
    },
  };

  get isDarkTheme() {
    return isDarkTheme(this.theme);
  }

  get displayBackground() {
    return DISPLAY_BACKGROUNDS[this.theme];
  }

  get windowBackground() {
    return getWindowBackground(this.theme);
  }

  protected override onCreated() {
    // The record is undefined when no old text exists or when it is damaged. In the worker,
    // reading a damaged one also moves it aside.
    this.takeOver(storage.getRecord(oldPreferencesKey));
  }
}

CustomizationState.register({ persist: true });
