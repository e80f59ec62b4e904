import { App, Button } from 'antd';
import { useState } from 'react';
import { $t } from 'services/i18n';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { SliderInput, SwitchInput } from 'views/shared/inputs';
import { ObsSettingsSection } from '../ObsSettingsSection';

const messageSeconds = 3;

const switchLooks = { layout: 'horizontal', style: { marginBottom: 8 } } as const;

function OverlayControls() {
  const { GameOverlayService } = Services;
  const { actions } = GameOverlayService;
  const { previewMode, opacity, windowProperties } = useStoreState(() => GameOverlayService.state);
  return (
    <>
      <SwitchInput
        {...switchLooks}
        label={$t('Show Chat')}
        value={windowProperties.chat.enabled}
        onChange={() => actions.toggleWindowEnabled('chat')}
      />
      <SwitchInput
        {...switchLooks}
        label={$t('Show Recent Events')}
        value={windowProperties.recentEvents.enabled}
        onChange={() => actions.toggleWindowEnabled('recentEvents')}
      />
      <SwitchInput
        {...switchLooks}
        label={$t('Toggle positioning mode')}
        value={previewMode}
        onChange={() => actions.setPreviewMode(!previewMode)}
      />
      <SliderInput
        label={$t('Overlay Opacity')}
        value={opacity}
        min={0}
        max={100}
        step={10}
        debounce={500}
        tipFormatter={percent => `${percent}%`}
        onChange={percent => actions.setOverlayOpacity(percent)}
      />
      <p>
        <Button onClick={() => actions.resetPosition()}>{$t('Reset Overlay Position')}</Button>
      </p>
    </>
  );
}

/** Chat and events on top of a game. */
export function GameOverlay() {
  const { GameOverlayService } = Services;
  const { message } = App.useApp();
  const isEnabled = useStoreState(() => GameOverlayService.state.isEnabled);
  const [isSwitching, setIsSwitching] = useState(false);

  async function switchTo(isOn: boolean) {
    setIsSwitching(true);
    try {
      await GameOverlayService.actions.return.setEnabled(isOn);
    } catch {
      message.error($t('Please log in to use the in-game overlay.'), messageSeconds);
    }
    setIsSwitching(false);
  }

  if (isSwitching) return <ObsSettingsSection />;
  return (
    <ObsSettingsSection>
      <SwitchInput
        {...switchLooks}
        label={$t('Enable in-game overlay')}
        value={isEnabled}
        onChange={switchTo}
      />
      {isEnabled && <OverlayControls />}
      <p>{$t('Set a hotkey in Hotkey Settings to toggle the in-game overlay')}</p>
      <p>
        {$t(
          'The in-game overlay is a new experimental feature that allows you to view chat and events overlayed on top of your game.  This overlay may not work with certain games running in exclusive fullscreen mode.  For best results, we recommend running your game in windowed-fullscreen mode.',
        )}
      </p>
    </ObsSettingsSection>
  );
}
