import { $t } from 'services/i18n';
import type { ObsFormValue } from 'services/settings/form-fields';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { Form, InputWrapper, ListInput, SwitchInput } from 'views/shared/inputs';
import { ObsGenericSettingsForm } from '../settings/ObsGenericSettingsForm';
import { useFreshForms } from '../settings/use-fresh-forms';
import { CategoryContext } from '../settings/use-obs-settings';
import { RowList } from './RowList';
import { TrackToggles } from './TrackToggles';
import { allTracks } from './tracks';

const save = (category: string, name: string) => (value: ObsFormValue) =>
  Services.SettingsService.actions.setSettingValue(category, name, value);

const toOptions = (tracks: number[]) =>
  tracks.map(track => ({ label: String(track + 1), value: track + 1 }));

function Monitoring() {
  const [device, ducking] = useStoreState(() => {
    const rows = Services.SettingsService.views.advancedAudioSettings?.parameters;
    return ['MonitoringDeviceName', 'DisableAudioDucking'].map(name =>
      rows?.find(row => row.name === name && row.visible),
    );
  });
  return (
    <>
      {device && (
        <RowList row={device} label={device.description} onChange={save('Advanced', device.name)} />
      )}
      {ducking && (
        <SwitchInput
          name={ducking.name}
          label={ducking.description}
          value={ducking.value === true}
          onChange={save('Advanced', ducking.name)}
        />
      )}
    </>
  );
}

/** Which tracks the outputs take. Those of an output that runs are locked. */
function OutputTracks() {
  const { SettingsService, StreamingService, UserService } = Services;
  const output = useStoreState(() => {
    const { views } = SettingsService;
    const { isStreaming, isRecording, isMultiplatformMode } = StreamingService.views;
    return {
      isAdvanced: views.isAdvancedOutput,
      isStreaming,
      streamTrack: views.streamTrack,
      offersVodTrack: UserService.views.isTwitchAuthedAndActive && !isMultiplatformMode,
      hasVodTrack: views.vodTrackEnabled,
      vodTrack: views.vodTrack,
      recorded: views.recordingTracks.reduce((mask, track) => mask | (1 << track), 0),
      isRecordedLocked: isRecording || views.recFormat === 'flv',
    };
  });
  if (!output.isAdvanced) return null;

  return (
    <>
      <ListInput
        name="TrackIndex"
        label={$t('Streaming Track')}
        options={toOptions(allTracks)}
        value={output.streamTrack + 1}
        disabled={output.isStreaming}
        onChange={save('Output', 'TrackIndex')}
      />
      {output.offersVodTrack && (
        <SwitchInput
          name="VodTrackEnabled"
          label={$t('Enable Twitch VOD Track')}
          value={output.hasVodTrack}
          disabled={output.isStreaming}
          onChange={save('Output', 'VodTrackEnabled')}
        />
      )}
      {output.offersVodTrack && output.hasVodTrack && (
        <ListInput
          name="VodTrackIndex"
          label={$t('Twitch VOD Track')}
          options={toOptions(allTracks.filter(track => track !== output.streamTrack))}
          value={output.vodTrack + 1}
          disabled={output.isStreaming}
          onChange={save('Output', 'VodTrackIndex')}
        />
      )}
      <InputWrapper
        label={$t('Audio Tracks')}
        tooltip={$t('Designates which tracks are being recorded')}
      >
        <TrackToggles
          label={$t('Audio Tracks')}
          tracks={allTracks}
          mask={output.recorded}
          disabled={output.isRecordedLocked}
          onChange={save('Output', 'RecTracks')}
        />
      </InputWrapper>
    </>
  );
}

/** The sound of the whole studio. None of it can be undone. */
export function GlobalSettings() {
  const { DefaultHardwareService } = Services;
  useFreshForms();
  const warnsOfMuting = useStoreState(() => DefaultHardwareService.state.enableMuteNotifications);
  return (
    <>
      <div className="section">
        <Form className="section-content">
          <Monitoring />
          <OutputTracks />
          <SwitchInput
            name="enableMuteNotifications"
            label={$t('Enable Muted Notifications')}
            value={warnsOfMuting}
            onChange={() => DefaultHardwareService.actions.toggleMuteNotifications()}
          />
        </Form>
      </div>
      <CategoryContext value="Audio">
        <ObsGenericSettingsForm />
      </CategoryContext>
    </>
  );
}
