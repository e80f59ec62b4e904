import * as obs from 'obs-api';
import type { AudioService } from 'services/audio';
import { forceMonoFlag, timeSpecToMs } from 'services/audio/records';
import { Inject } from 'services/core';
import type { HotkeysService } from 'services/hotkeys';
import type { ScenesService } from 'services/scenes';
import type { FilterState, SourceFiltersService } from 'services/source-filters';
import type { Source, SourcesService } from 'services/sources';
import { type PropertiesManagerSettings, readFlags } from 'services/sources/records';
import { macSources, windowsSources } from 'services/sources/source-types';
import type { UsageStatisticsService } from 'services/usage-statistics';
import { getOS, OS } from 'services/utils/operating-system';
import { readFilters, type StoredFilter, saveFilters } from './filters';
import { HotkeysNode } from './hotkeys';
import { Node, saved } from './node';
import { withoutRepeats } from './without-repeats';

interface StoredAudio {
  forceMono?: boolean;
  syncOffset?: obs.TimePair;
  audioMixers?: number;
  monitoringType?: number;
  mixerHidden?: boolean;
}

interface StoredSource extends StoredAudio {
  hotkeys?: HotkeysNode;
  id: string;
  name: string;
  type: string;
  settings?: obs.Settings;
  volume?: number;
  channel?: number;
  muted?: boolean;
  deinterlaceMode?: number;
  deinterlaceFieldOrder?: number;
  filters?: { items: StoredFilter[] };
  propertiesManager?: string;
  propertiesManagerSettings?: PropertiesManagerSettings;
}

const allTracks = 255;
const Monitoring = { off: 0, only: 1 };

const isSupported = ({ type }: StoredSource) =>
  (getOS() === OS.Mac ? macSources : windowsSources).includes(type);

/** Sources with their sound, filters and hotkeys. Scenes have a node of their own. */
export class SourcesNode extends Node<{ items: StoredSource[] }> {
  readonly schemaVersion = 4;

  @Inject() protected sourcesService!: SourcesService;
  @Inject() private scenesService!: ScenesService;
  @Inject() private audioService!: AudioService;
  @Inject() private hotkeysService!: HotkeysService;
  @Inject() private sourceFiltersService!: SourceFiltersService;
  @Inject() private usageStatisticsService!: UsageStatisticsService;

  /** Those that a scene shows or that are always heard. */
  getItems(): Source[] {
    const shown = new Set(
      this.scenesService.views.scenes.flatMap(({ items }) => items.map(({ sourceId }) => sourceId)),
    );
    return this.sourcesService.views.sources.filter(
      ({ type, channel, sourceId }) => type !== 'scene' && (channel || shown.has(sourceId)),
    );
  }

  async save() {
    this.data = {
      items: await Promise.all(this.getItems().map(source => this.saveSource(source))),
    };
  }

  sanitizeSources() {
    const distinct = withoutRepeats(this.data.items, ({ id }) => id);
    this.data.items = withoutRepeats(distinct, ({ channel }) => channel);
  }

  /** True when there were any. */
  removeUnsupported(): boolean {
    const unsupported = this.data.items.filter(record => !isSupported(record));
    for (const { id, name, type } of unsupported) {
      console.log(
        `Removed the source with id: '${id}', name: '${name}', and type: '${type}' from the scene because it is not suppported`,
      );
    }
    this.data.items = this.data.items.filter(isSupported);
    return unsupported.length > 0;
  }

  async load() {
    this.sanitizeSources();
    const wanted = this.data.items
      .filter(isSupported)
      .map(record => ({ record, filters: readFilters(record.filters?.items) }));
    const created = obs.createSources(
      wanted.map(({ record, filters }) => toEngine(record, filters)),
    );
    const inputs = new Map(created.map(input => [input.name, input]));
    this.reportMissing(wanted.map(({ record }) => record).filter(({ id }) => !inputs.has(id)));

    for (const { record, filters } of wanted) {
      const input = inputs.get(record.id);
      if (input) this.register(input, record, filters);
    }
    for (const { record } of wanted) {
      if (inputs.has(record.id)) await record.hotkeys?.load({ sourceId: record.id });
    }
  }

  override migrate(version: number) {
    for (const record of this.data.items) {
      if (version < 3) record.name = renameDevice(record.name);
      if (version < 4 && record.type === 'ffmpeg_source') {
        record.settings = { ...record.settings, hw_decode: false };
      }
    }
  }

  private async saveSource(source: Source): Promise<StoredSource> {
    const hotkeys = await saved(new HotkeysNode(), { sourceId: source.sourceId });
    const input = source.getObsInput();
    input.save();
    // A guest's room and the last replay are of this run only.
    const settings = source.type === 'mediasoupconnector' ? {} : { ...input.settings };
    if (source.propertiesManagerType === 'replay') delete settings.local_file;
    // It holds the app's token, and the manager sets it anew.
    if (source.propertiesManagerType === 'platformApp') delete settings.url;
    return {
      hotkeys,
      id: source.sourceId,
      name: source.name,
      type: source.type,
      settings,
      volume: input.volume,
      channel: source.channel,
      muted: this.hotkeysService.isMutedWithoutKeys(source),
      deinterlaceMode: source.deinterlaceMode,
      deinterlaceFieldOrder: source.deinterlaceFieldOrder,
      filters: { items: saveFilters(source) },
      propertiesManager: source.propertiesManagerType,
      propertiesManagerSettings: structuredClone(source.propertiesManagerSettings),
      ...saveAudio(input),
    };
  }

  private reportMissing(records: StoredSource[]) {
    const { sourceDisplayData } = this.sourcesService;
    this.sourcesService.missingInputs = records.map(
      ({ type }) => sourceDisplayData[type]?.name ?? type,
    );
    if (records.length === 0) return;
    const ids = JSON.stringify(records.map(({ id }) => id).join(', '));
    console.error('Error during sources creation when loading scene collection.', ids);
  }

  private register(input: obs.Input, record: StoredSource, filters: FilterState[]) {
    const { channel, propertiesManager, deinterlaceMode, deinterlaceFieldOrder } = record;
    this.sourcesService.addSource(input, record.name, {
      channel,
      propertiesManager,
      propertiesManagerSettings: structuredClone(record.propertiesManagerSettings ?? {}),
      deinterlaceMode,
      deinterlaceFieldOrder,
    });
    const audio = this.audioService.views.getSource(record.id);
    audio?.setMul(record.volume ?? 1);
    audio?.setSettings({
      forceMono: record.forceMono ?? false,
      syncOffset: record.syncOffset ? timeSpecToMs(record.syncOffset) : 0,
      audioMixers: record.audioMixers ?? allTracks,
      monitoringType:
        record.monitoringType ??
        (record.type === 'browser_source' ? Monitoring.only : Monitoring.off),
      mixerHidden: Boolean(record.mixerHidden),
    });
    if (filters.some(({ type }) => type === 'vst_filter')) {
      this.usageStatisticsService.recordFeatureUsage('VST');
    }
    // The engine leaves out those of types that it doesn't have.
    this.sourceFiltersService.loadFilterData(
      record.id,
      filters.filter(({ name }) => input.findFilter(name)),
    );
  }
}

/** From the input, since the mixer forgets a source for as long as it plays a file without sound. */
function saveAudio(input: obs.Input): StoredAudio {
  if (!readFlags(obs.Global.getOutputFlagsFromId(input.id)).audio) return {};
  return {
    forceMono: (input.flags & forceMonoFlag) !== 0,
    syncOffset: input.syncOffset,
    audioMixers: input.chosenAudioMixers,
    monitoringType: input.monitoringType,
    mixerHidden: input.mixerHidden ?? false,
  };
}

function toEngine(record: StoredSource, filters: FilterState[]): obs.SourceRecord {
  const { id, type, muted, settings, volume, syncOffset, deinterlaceMode, deinterlaceFieldOrder } =
    record;
  return {
    name: id,
    type,
    muted,
    settings: settings?.is_media_flag ? { ...settings, is_media_flag: false } : settings,
    volume,
    syncOffset,
    deinterlaceMode,
    deinterlaceFieldOrder,
    filters: filters.map(filter => ({ ...filter, enabled: filter.visible })),
  };
}

/** The sound devices once went by the engine's names. */
function renameDevice(name: string): string {
  const [, kind, number] = /^(Desktop|Aux)AudioDevice(\d)$/.exec(name) ?? [];
  if (!kind) return name;
  const base = kind === 'Desktop' ? 'Rirevur Audio' : 'Mic/Aux';
  return Number(number) > 1 ? `${base} ${number}` : base;
}
