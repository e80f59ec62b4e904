import { Button } from 'antd';
import { useState } from 'react';
import { monitorOnly } from 'services/audio/records';
import { $t } from 'services/i18n';
import { useHeardWays } from 'views/hooks/use-heard-ways';
import { usePageHold } from 'views/hooks/use-page-hold';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { Form, InputWrapper, ListInput, NumberInput, SwitchInput } from 'views/shared/inputs';
import { DeviceInputs } from './DeviceInputs';
import { useAudioSource } from './use-audio-source';

/** Microphones, and cameras with theirs. */
const testableTypes = [
  'wasapi_input_capture',
  'coreaudio_input_capture',
  'dshow_input',
  'av_capture_input',
];

const describeCapture = (isMixedToo: boolean) =>
  isMixedToo
    ? $t(
        'Your viewers hear it twice, the second time with the desktop\'s sound. Choose "Monitor Only" to end that.',
      )
    : $t(
        "Your viewers hear it with the desktop's sound, which is captured from the monitoring device. Choose another monitoring device in the Global Settings to keep it to yourself.",
      );

/** The settings of a source's sound for which the mixer has no room. */
export function PanelForm({ sourceId }: { sourceId: string }) {
  const { source, change } = useAudioSource(sourceId);
  const [isTesting, setTesting] = useState(false);
  const isRecorded = useStoreState(() => Services.StreamingService.views.isAnyOutputActive);
  if (isTesting && isRecorded) setTesting(false);
  const monitoringType = isTesting ? monitorOnly : source?.monitoringType;
  const ways = useHeardWays(sourceId, monitoringType);
  usePageHold(holdId => Services.AudioService.actions.testSource(sourceId, holdId), isTesting);
  if (!source) return null;

  return (
    <Form>
      {!source.video && source.type !== 'soundtrack_source' && <DeviceInputs sourceId={sourceId} />}
      <NumberInput
        name="syncOffset"
        label={$t('Sync Offset')}
        tooltip={$t('Time it takes between sound occuring and being broadcast (ms)')}
        min={-950}
        max={5000}
        value={source.syncOffset}
        onChange={syncOffset => change({ syncOffset })}
      />
      {source.type !== 'wasapi_process_output_capture' && (
        <SwitchInput
          name="forceMono"
          label={$t('Downmix to Mono')}
          tooltip={$t(
            'Route audio to the central channel instead of left or right stereo channels',
          )}
          value={source.forceMono}
          onChange={forceMono => change({ forceMono })}
        />
      )}
      <ListInput
        name="monitoringType"
        label={$t('Audio Monitoring')}
        tooltip={$t(
          'Generally, enabling monitoring sends the audio through the Rirevur Audio channel',
        )}
        options={source.monitoringOptions}
        value={monitoringType}
        description={ways.withDesktop ? describeCapture(ways.byItself) : undefined}
        disabled={isTesting}
        onChange={monitoringType => change({ monitoringType })}
      />
      {testableTypes.includes(source.type) && (
        <InputWrapper>
          <Button
            type={isTesting ? 'default' : 'primary'}
            disabled={isRecorded}
            onClick={() => setTesting(!isTesting)}
          >
            {isTesting ? $t('Testing...') : $t('Test Audio')}
          </Button>
        </InputWrapper>
      )}
    </Form>
  );
}
