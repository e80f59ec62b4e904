import cx from 'classnames';
import type { CSSProperties } from 'react';
import { $t } from 'services/i18n';
import { EAvailableFeatures } from 'services/incremental-rollout';
import type { CanvasDisplay } from 'services/video/canvas-display';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { RadioInput, SwitchInput } from 'views/shared/inputs';
import { Tooltip } from 'views/shared/Tooltip';
import { useGoLiveSettings } from './go-live-settings-module';
import styles from './RecordingSwitcher.module.css';

const setRecordWhenStreaming = (isOn: boolean) =>
  Services.SettingsService.actions.setSettingValue('General', 'RecordWhenStreaming', isOn);

/** Whether a recording runs with the stream, and in dual output of which canvas. */
export function RecordingSwitcher(props: { className?: string; style?: CSSProperties }) {
  const { recording, toggleRecordingDisplay } = useGoLiveSettings();
  const { recordWhenStreaming, useAiHighlighter, hasChoice } = useStoreState(() => ({
    recordWhenStreaming: Services.StreamSettingsService.views.settings.recordWhenStreaming,
    useAiHighlighter: Services.HighlighterService.views.useAiHighlighter,
    hasChoice:
      Services.DualOutputService.views.dualOutputMode &&
      Services.IncrementalRolloutService.views.featureIsEnabled(
        EAvailableFeatures.dualOutputRecording,
      ),
  }));
  return (
    <div className={cx(styles.switcher, props.className)} style={props.style}>
      <Tooltip
        title={$t('AI Highlighter is enabled. Recording will start when stream starts.')}
        placement="topRight"
        disabled={!useAiHighlighter}
        lightShadow
      >
        <div className={styles.row}>
          <SwitchInput
            name="recording-toggle"
            label={hasChoice ? $t('Record Stream in') : $t('Record Stream')}
            layout="horizontal"
            value={recordWhenStreaming || useAiHighlighter}
            onChange={setRecordWhenStreaming}
            disabled={useAiHighlighter}
            checkmark
            uncontrolled
          />
          {hasChoice && (
            <>
              <RadioInput<CanvasDisplay>
                name="recording-display"
                aria-label={$t('Record Stream in')}
                options={[
                  { value: 'horizontal', label: $t('Horizontal'), icon: 'icon-desktop' },
                  { value: 'vertical', label: $t('Vertical'), icon: 'icon-phone-case' },
                ]}
                value={recording?.[0]}
                onChange={display => toggleRecordingDisplay(display, true)}
                disabled={useAiHighlighter}
                icons
                nowrap
              />
              {$t('format')}
            </>
          )}
          {useAiHighlighter && <i className="icon-information" aria-hidden />}
        </div>
      </Tooltip>
    </div>
  );
}
