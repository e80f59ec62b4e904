/**
 * The studio's side of the media engine: plain objects that answer every call at once. They work
 * without the engine process too; only pictures, sound and files need it.
 */

export type { OutputSignalInfo, Settings, VideoInfo } from '../protocol';
export type { SourceReport, TransitionReport, VolmeterReport } from './callbacks';
export type { ConfiguredObject } from './configured-object';
export type { PreviewAddress } from './connection';
export { IPC } from './connection';
export type { SourceRecord } from './create-sources';
export { createSources } from './create-sources';
export type { Device } from './devices';
export type { Fader, Volmeter } from './fader';
export { FaderFactory, VolmeterFactory } from './fader';
export type { PerformanceStatistics } from './figures';
export type { Filter } from './filter';
export { FilterFactory } from './filter';
export type { Showable } from './global';
export { Global } from './global';
export type { HotkeyRecord } from './hotkeys';
export type { Input, TimePair } from './input';
export { InputFactory } from './input';
export { ModuleFactory } from './module-factory';
export type { PermissionsStatus } from './node-obs';
export { NodeObs } from './node-obs';
export type {
  FontValue,
  ListEntry,
  Property,
} from './properties';
export type { Scene } from './scene';
export { addItems, SceneFactory } from './scene';
export type { Crop, SceneItem, Vector } from './scene-item';
export type { SettingsCategory } from './settings/calls';
export type {
  SavedSection,
  SettingsParameter,
} from './settings/form';
export type { Transition } from './transition';
export { TransitionFactory } from './transition';
export type { VideoContext, VideoContextReference } from './video-context';
export { Video, VideoFactory } from './video-context';
