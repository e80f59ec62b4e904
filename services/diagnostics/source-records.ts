import type { AudioService, AudioSource } from 'services/audio';
import { Inject } from 'services/core';
import type { HardwareService } from 'services/hardware';
import type { SceneItem } from 'services/scenes';
import type { SettingsService } from 'services/settings';
import type { SourceFiltersService } from 'services/source-filters';
import type { Source } from 'services/sources';
import { WidgetType } from 'services/widgets/widgets-data';
import { trackNumbers } from './output';

const monitoringNames = ['Monitor Off', 'Monitor Only (mute output)', 'Monitor and Output'];

/** What the report says of a source. */
export class SourceRecords {
  @Inject() private audioService!: AudioService;
  @Inject() private hardwareService!: HardwareService;
  @Inject() private settingsService!: SettingsService;
  @Inject() private sourceFiltersService!: SourceFiltersService;

  constructor(private readonly logProblem: (problem: string) => void) {}

  generateSourceData(source: Source, sceneItem?: SceneItem) {
    const audioSource = source.audio && this.audioService.views.getSource(source.sourceId);
    return {
      Name: source.name,
      Type: source.type,
      ...this.describeManager(source),
      ...(source.type === 'dshow_input' && this.describeCamera(source)),
      ...(audioSource && this.generateAudioSourceData(audioSource)),
      ...(sceneItem && { Visible: sceneItem.visible }),
      Filters: this.sourceFiltersService
        .getFilters(source.sourceId)
        .map(({ name, type, visible }) => ({ Name: name, Type: type, Enabled: visible })),
    };
  }

  generateAudioSourceData({ audioMixers, muted, fader, monitoringType, syncOffset }: AudioSource) {
    const tracks = trackNumbers.filter(track => (audioMixers >> (track - 1)) & 1);
    return {
      ...(this.settingsService.views.isAdvancedOutput && {
        'Enabled Audio Tracks': tracks.join(', '),
      }),
      Muted: muted,
      Volume: Math.round(100 * fader.deflection),
      Monitoring: monitoringNames[monitoringType],
      'Sync Offset': syncOffset,
    };
  }

  private describeManager(source: Source) {
    const manager = source.getPropertiesManagerType();
    const { widgetType, statname } = source.getPropertiesManagerSettings();
    if (manager === 'widget') return { 'Widget Type': WidgetType[Number(widgetType)] };
    return manager === 'tallylines' ? { 'Tallyline Type': statname } : {};
  }

  private describeCamera(source: Source) {
    const id = source.getSettings().video_device_id;
    const camera = this.hardwareService.dshowDevices.find(device => device.id === id);
    if (id && !camera) {
      this.logProblem(
        `Source ${source.name} references device ${id} which could not be found on the system.`,
      );
    }
    return {
      'Selected Device Id': id,
      'Selected Device Name': camera?.description ?? '<DEVICE NOT FOUND>',
    };
  }
}
