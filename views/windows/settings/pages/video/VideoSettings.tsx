/*
 * Draws the video page of the settings: a switch for dual output, tabs for the two canvases while
 * that mode is on, and the form of the canvas in view. A turn of the switch passes through
 * `toggleDualOutput`, which deals with the login first, then with obstacles, and then hands the
 * change to the service. The page keeps no copy of the mode. It reads it back from the store, so
 * the tabs follow what the service has made of the request.
 */
import { App, Flex } from 'antd';
import { useState } from 'react';
import { take } from 'rxjs';
import { $t } from 'services/i18n';
import type { CanvasDisplay } from 'services/video/canvas-display';
import { useStoreState } from 'views/hooks/use-store-state';
import { logIn } from 'views/root/side-nav/tools';
import { Services } from 'views/services';
import { AuthModal } from 'views/shared/AuthModal';
import { DualOutputToggle } from 'views/shared/DualOutputToggle';
import { recordDualOutputUse } from 'views/shared/dual-output-use';
import { showMessageBox } from 'views/shared/modals';
import { Tabs } from 'views/shared/Tabs';
import { VideoForm } from './VideoForm';

/** Comes back to this page after the login, with dual output on. */
function handleAuth() {
  const { DualOutputService, OnboardingService, SettingsService } = Services;
  logIn();
  // `take(1)` ends the subscription with the first event, so an onboarding that is completed later
  // doesn't switch the mode or open the settings again.
  OnboardingService.onboardingCompleted.pipe(take(1)).subscribe(() => {
    DualOutputService.actions.setDualOutputModeIfPossible();
    SettingsService.actions.showSettings('Video');
  });
}

/**
 * Gives the message for the first obstacle, or undefined if there is none. A live stream is looked
 * at before Studio Mode, so its message wins when both apply.
 */
function findObstacle(): string | undefined {
  const { StreamingService, TransitionsService } = Services;
  if (StreamingService.views.isMidStreamMode) return $t('Cannot toggle Dual Output while live.');
  if (TransitionsService.views.studioMode) {
    return $t('Cannot toggle Dual Output while in Studio Mode.');
  }
}

function setShowDualOutput(turnsOn: boolean) {
  const { DualOutputService, StreamingService } = Services;
  if (turnsOn && StreamingService.state.selectiveRecording) {
    void showMessageBox({
      title: $t('Vertical Display Disabled'),
      message: $t(
        'Dual Output can’t be displayed - Selective Recording only works with horizontal sources and disables editing the vertical output scene. Please disable selective recording from Sources to set up Dual Output.',
      ),
    });
  }
  DualOutputService.actions.setDualOutputModeIfPossible(turnsOn);
  recordDualOutputUse('VideoSettings');
}

export function VideoSettings() {
  const { DualOutputService, StreamingService, UserService } = Services;
  const { message } = App.useApp();
  const { dualOutputMode, cantEditFields } = useStoreState(() => ({
    dualOutputMode: DualOutputService.views.dualOutputMode,
    cantEditFields: StreamingService.views.isStreaming || StreamingService.views.isRecording,
  }));
  const [tab, setTab] = useState<CanvasDisplay>('horizontal');
  // Without dual output the horizontal canvas is shown, but `tab` keeps its value: a user on
  // "vertical" who turns the mode off and on again is back on "vertical". The form has this value
  // as its key, so a change of canvas mounts a new form and doesn't carry typed text across.
  const display = dualOutputMode ? tab : 'horizontal';
  const [showModal, setShowModal] = useState(false);

  function toggleDualOutput(turnsOn: boolean) {
    // Only turning on needs a login. A user who is logged out can still turn the mode off.
    if (turnsOn && !UserService.isLoggedIn) return setShowModal(true);
    const obstacle = findObstacle();
    if (obstacle) void message.error(obstacle);
    else setShowDualOutput(turnsOn);
  }

  return (
    <>
      <Flex align="center" justify="space-between" style={{ height: 32, marginBottom: 8 }}>
        <h2 style={{ margin: 0 }}>{$t('Video')}</h2>
        <DualOutputToggle
          onChange={toggleDualOutput}
          disabled={cantEditFields}
          placement="bottomRight"
        />
      </Flex>
      {dualOutputMode && <Tabs value={display} onChange={key => setTab(key as CanvasDisplay)} />}
      <section className="section">
        <VideoForm key={display} display={display} disabled={cantEditFields} />
      </section>
      <AuthModal
        id="login-modal"
        prompt={$t('Please log in to enable dual output. Would you like to log in now?')}
        showModal={showModal}
        handleShowModal={setShowModal}
        handleAuth={handleAuth}
      />
    </>
  );
}
