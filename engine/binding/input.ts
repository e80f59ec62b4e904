import type { Size } from 'util/cover-box';
import {
  type Change,
  type ChosenCursor,
  chooseScreen,
  type FilterState,
  type Settings,
  type SourceAction,
  type SourceSize,
  type SourceState,
} from '../protocol';
import { sourceCallback } from './callbacks';
import { ConfiguredObject } from './configured-object';
import { deviceAt } from './devices';
import { NameTable } from './engine-object';
import type { Filter } from './filter';
import { journal, type Recorded } from './journal';
import { toNumber } from './plain';
import { type PluginAnswer, sourceCalls } from './source-calls';
import { findSourceType, OutputFlag, type SourceType, sourceTypeIds } from './source-types';

/** A point in time that may be negative: -1500 ms is -1 s and -500,000,000 ns. */
export interface TimePair {
  sec: number;
  nsec: number;
}

interface MouseInput {
  modifiers: number;
  x: number;
  y: number;
}

interface KeyInput {
  modifiers: number;
  text: string;
  nativeModifiers: number;
  nativeScancode: number;
  nativeVkey: number;
}

const forceMono = 2;
const monitorOnly = 1;

/** Bit i is track i + 1. */
const allTracks = 255;

/** The multiplier of 20 dB. Beyond it there is nothing but noise. */
const loudest = 10;

/** Where a filter goes: towards the first or towards the last. */
const FilterMovement = { up: 0, down: 1 } as const;

export const inputs = new NameTable<Input>();

/** Something that can be seen or heard. The studio finds it again by name. */
export class Input extends ConfiguredObject implements Recorded {
  /** The audio service keeps these two marks on the input. They mean nothing here. */
  declare mixerHidden?: boolean;
  declare isControlledViaObs?: boolean;
  /** Of the last picture of a capture or a camera, from before any filter. Null before the first of what it shows. */
  lastSize?: Size | null;

  protected readonly attached: Filter[] = [];
  private pictureSize = { width: 0, height: 0 };
  private hasSound: boolean;
  private formVersion = 0;
  private isAuditioned = false;
  private isWithheld = false;
  private readonly sound = {
    muted: false,
    volume: 1,
    mixers: allTracks,
    monitoring: 0,
    flags: 0,
    offset: { sec: 0, nsec: 0 },
  };
  private readonly deinterlacing = { mode: 0, fieldOrder: 0 };

  constructor(
    name: string,
    protected override readonly type: SourceType,
    settings?: Settings | null,
  ) {
    super(name, type, settings);
    this.nameDevice();
    this.hasSound = this.soundFromSettings() ?? (type.flags & OutputFlag.audio) !== 0;
    this.pictureSize = this.sizeFromSettings() ?? this.pictureSize;
    inputs.add(this);
    journal.add(this);
  }

  get configurable(): boolean {
    return this.type.configurable ?? this.type.properties.length > 0;
  }

  get outputFlags(): number {
    return (this.type.flags & ~OutputFlag.audio) | (this.hasSound ? OutputFlag.audio : 0);
  }

  /** 0 while unknown: the engine reports the size of a picture when it has seen it. */
  get width(): number {
    return this.pictureSize.width;
  }

  get height(): number {
    return this.pictureSize.height;
  }

  get muted(): boolean {
    return this.sound.muted;
  }

  set muted(muted: boolean) {
    this.sound.muted = !!muted;
    journal.touch(this);
  }

  /** Linear. The fader that is attached to the input moves it. */
  get volume(): number {
    return this.sound.volume;
  }

  set volume(volume: number) {
    this.sound.volume = Math.min(loudest, Math.max(0, toNumber(volume, this.sound.volume)));
    journal.touch(this);
  }

  /** 0 says that the input has no sound at all. */
  get audioMixers(): number {
    return this.hasSound ? this.sound.mixers : 0;
  }

  set audioMixers(mask: number) {
    this.sound.mixers = toNumber(mask, this.sound.mixers);
    journal.touch(this);
  }

  /** As they were set, also while the input plays a file without sound. */
  get chosenAudioMixers(): number {
    return this.sound.mixers;
  }

  get monitoringType(): number {
    return this.sound.monitoring;
  }

  set monitoringType(monitoring: number) {
    this.sound.monitoring = toNumber(monitoring, this.sound.monitoring);
    journal.touch(this);
  }

  /** While on, the input is heard on the monitoring device alone. Its `monitoringType` stays. */
  setAuditioned(isAuditioned: boolean) {
    this.isAuditioned = isAuditioned;
    journal.touch(this);
  }

  /** While on, no scene and no output shows it, also no copy of a scene that was made before. */
  setWithheld(isWithheld: boolean) {
    this.isWithheld = isWithheld;
    journal.touch(this);
  }

  get flags(): number {
    return this.sound.flags;
  }

  set flags(flags: number) {
    this.sound.flags = toNumber(flags, this.sound.flags);
    journal.touch(this);
  }

  get syncOffset(): TimePair {
    return { ...this.sound.offset };
  }

  set syncOffset(offset: TimePair) {
    this.sound.offset = { sec: toNumber(offset?.sec, 0), nsec: toNumber(offset?.nsec, 0) };
    journal.touch(this);
  }

  get deinterlaceMode(): number {
    return this.deinterlacing.mode;
  }

  set deinterlaceMode(mode: number) {
    this.deinterlacing.mode = toNumber(mode, this.deinterlacing.mode);
    journal.touch(this);
  }

  get deinterlaceFieldOrder(): number {
    return this.deinterlacing.fieldOrder;
  }

  set deinterlaceFieldOrder(order: number) {
    this.deinterlacing.fieldOrder = toNumber(order, this.deinterlacing.fieldOrder);
    journal.touch(this);
  }

  get filters(): Filter[] {
    return [...this.attached];
  }

  /** The new filter works last. */
  addFilter(filter: Filter) {
    if (!filter || this.attached.includes(filter)) return;
    filter.attachTo(this);
    this.attached.push(filter);
    journal.touch(this);
  }

  removeFilter(filter: Filter) {
    const index = this.attached.indexOf(filter);
    if (index < 0) return;
    this.attached.splice(index, 1);
    filter.detach();
    journal.touch(this);
  }

  findFilter(name: string): Filter | null {
    return this.attached.find(filter => filter.name === name) ?? null;
  }

  setFilterOrder(filter: Filter, movement: number) {
    const from = this.attached.indexOf(filter);
    const to = movement === FilterMovement.up ? from - 1 : from + 1;
    if (from < 0 || to < 0 || to >= this.attached.length) return;
    this.attached.splice(from, 1);
    this.attached.splice(to, 0, filter);
    journal.touch(this);
  }

  /** What a display or channel that holds this input shows. Transitions show something else. */
  get shownObject(): Input {
    return this;
  }

  /** Starts a media file from the beginning, whether or not anything shows it. */
  play() {
    this.act({ action: 'play' });
  }

  sendMouseMove({ x, y, modifiers }: MouseInput, _leaves?: boolean) {
    this.act({ action: 'mouse-move', x, y, modifiers });
  }

  sendMouseClick({ x, y, modifiers }: MouseInput, button: number, up: boolean, count: number) {
    this.act({ action: 'mouse-click', x, y, modifiers, button, up, count });
  }

  sendMouseWheel({ x, y, modifiers }: MouseInput, dx: number, dy: number) {
    this.act({ action: 'mouse-wheel', x, y, modifiers, dx, dy });
  }

  sendKeyClick({ text, modifiers, nativeVkey }: KeyInput, up: boolean) {
    this.act({ action: 'key', text, modifiers, vkey: nativeVkey, up });
  }

  /** Only a source for guests has functions. Calls run in their order, whichever source gets them. */
  async callPluginFunction(name: string, argument: string): Promise<PluginAnswer> {
    return this.type.hasFunctions ? sourceCalls.send(this.handle, name, argument) : { output: '' };
  }

  /**
   * Lets the user choose at the desktop what a capture shows. Gives what its setting has to be then, and
   * nothing after a refusal.
   */
  async chooseScreen(): Promise<string> {
    const cursor: ChosenCursor = this.setting('capture_cursor') === false ? 'hidden' : 'drawn';
    return (await sourceCalls.send(this.handle, chooseScreen, cursor)).output;
  }

  /** Hotkeys that the engine itself carries out for this input. */
  get engineHotkeys(): readonly string[] {
    return this.type.hotkeys ?? [];
  }

  act(act: SourceAction) {
    journal.command({ op: 'act', handle: this.handle, act });
  }

  /** What the engine process found out. The studio is told of it on a later turn. */
  takeReport(report: Omit<SourceSize, 'handle'>) {
    const { standsIn } = this;
    if (report.lastSize !== undefined) this.lastSize = report.lastSize;
    const { width, height } = this.sizeFromSettings() ?? report;
    const canSound = (this.type.flags & OutputFlag.audio) !== 0;
    const hasSound = canSound && (this.soundFromSettings() ?? report.sound ?? this.hasSound);
    const isSameSize = width === this.width && height === this.height;
    if (isSameSize && hasSound === this.hasSound && standsIn === this.standsIn) return;
    this.pictureSize = { width, height };
    this.hasSound = hasSound;
    this.tellStudio();
  }

  /** Open forms then read their lists of devices again. */
  devicesChanged() {
    if (this.nameDevice()) this.settingsChanged();
    if (!this.type.listsDevices) return;
    this.formVersion++;
    this.tellStudio();
  }

  toChange(): Change {
    return { op: 'put-source', handle: this.handle, state: this.toState() };
  }

  protected toState(): SourceState {
    const { muted, volume, mixers, monitoring, flags, offset } = this.sound;
    return {
      kind: 'input',
      name: this.name,
      type: this.id,
      settings: this.settings,
      muted,
      volume,
      audioMixers: this.type.flags & OutputFlag.audio ? mixers : 0,
      monitoringType: this.isAuditioned ? monitorOnly : monitoring,
      forceMono: (flags & forceMono) !== 0,
      syncOffsetMs: offset.sec * 1e3 + offset.nsec / 1e6,
      deinterlaceMode: this.deinterlacing.mode,
      deinterlaceFieldOrder: this.deinterlacing.fieldOrder,
      ...(this.isWithheld && { isWithheld: true }),
      ...(this.lastSize && { lastSize: this.lastSize }),
      filters: this.filterStates(),
    };
  }

  protected filterStates(): FilterState[] {
    return this.attached.map(filter => filter.toState());
  }

  protected settingsChanged() {
    this.nameDevice();
    journal.touch(this);
    this.takeReport(this.pictureSize);
  }

  protected override forgetName() {
    inputs.delete(this);
  }

  protected dispose() {
    for (const filter of this.attached.splice(0)) filter.detach();
    journal.remove(this, { op: 'drop-source', handle: this.handle });
  }

  /** Older settings name a device by its place, where another one may be tomorrow. */
  private nameDevice(): boolean {
    const setting = this.type.device;
    const id = setting && deviceAt(this.setting(setting));
    if (id) this.merge({ [setting]: id });
    return !!id;
  }

  private soundFromSettings() {
    return this.type.soundDevice ? !!this.setting(this.type.soundDevice) : null;
  }

  private sizeFromSettings() {
    if (!this.type.size) return this.type.fixedSize ?? null;
    const [width, height] = this.type.size.map(name => toNumber(this.setting(name), 0));
    return { width, height };
  }

  protected tellStudio() {
    // The name may stand for another input by now.
    if (inputs.find(this.name) !== this) return;
    const flags = this.outputFlags | (this.formVersion % 2 ? OutputFlag.reloadProperties : 0);
    const { name, width, height } = this;
    const standsIn = this.standsIn && { standsIn: true as const };
    sourceCallback.report([{ name, width, height, flags, ...standsIn }]);
  }

  /** What is shown in the place of a capture's first picture. That can be just as large. */
  private get standsIn() {
    return this.lastSize === null;
  }
}

export const InputFactory = {
  /** Settings are laid over the type's defaults. */
  create(type: string, name: string, settings?: Settings | null): Input {
    const sourceType = findSourceType(type);
    if (!sourceType) throw new Error(`There is no source type "${type}" on this system`);
    return new Input(name, sourceType, settings);
  },

  /** Scenes are found as well. */
  fromName(name: string): Input | null {
    return inputs.find(name);
  },

  types(): string[] {
    return sourceTypeIds();
  },
};
