import { $t } from 'services/i18n';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { InfoBanner } from 'views/shared/InfoBanner';
import styles from './Hotkeys.module.css';

/** Which keys are heard, where that isn't for the studio to say. */
export function DesktopKeysNote() {
  const { HotkeysService } = Services;
  const answer = useStoreState(() => HotkeysService.state.desktopKeys?.answer);
  if (!answer) return null;
  if (answer === 'refused')
    return (
      <InfoBanner
        type="warning"
        className={styles.note}
        message={$t('Your desktop gives the studio no hotkeys. Click here to ask for them again.')}
        onClick={() => HotkeysService.actions.askDesktopAgain()}
      />
    );
  return (
    <InfoBanner
      type="info"
      className={styles.note}
      message={
        answer === 'none'
          ? $t(
              'This desktop gives programs no hotkeys. They work only while the studio or another X11 program, such as most games, has the focus.',
            )
          : $t(
              'Your desktop gives out hotkeys. It may ask you about new ones when you leave this page.',
            )
      }
    />
  );
}
