/*
 * Draws the panel beside the showcase's grid for one candidate: its demo on top, then its name,
 * description, supported items and a link. It keeps no state and follows the candidate it is
 * given, apart from the theme, which decides which demo picture is loaded.
 */
import { $t } from 'services/i18n';
import { $i } from 'services/utils/media';
import { useRealmObject } from 'views/hooks/use-realm-object';
import { Services } from 'views/services';
import { Scrollable } from 'views/shared/Scrollable';
import type { Candidate } from './catalogue';
import styles from './SourceShowcase.module.css';

function Demo({ candidate: { appId, demoFilename, demoVideo } }: { candidate: Candidate }) {
  const { CustomizationService, PlatformAppsService } = Services;
  // Stands before the early return because React needs the same hooks at each render.
  const { isDarkTheme } = useRealmObject(CustomizationService.state);
  if (!demoFilename) return null;
  // An app's demo comes from its own assets, with null turned into undefined for `src`. Other
  // demos have one version for each theme, such as `source-demos/night/` in the dark one.
  const address = appId
    ? (PlatformAppsService.views.getAssetUrl(appId, demoFilename) ?? undefined)
    : $i(`source-demos/${isDarkTheme ? 'night' : 'day'}/${demoFilename}`);
  if (demoVideo) return <video className={styles.demo} src={address} autoPlay loop muted />;
  return <img className={styles.demo} src={address} alt="" />;
}

/** Tells what the inspected candidate is. */
export function SideBar({ candidate }: { candidate: Candidate }) {
  // The list falls back to an empty one, which leaves out its heading too. A link is shown only
  // together with its text.
  const { name, description, supportList = [], link, linkText } = candidate;
  return (
    <aside className={styles.sideBar} aria-label={name}>
      <Demo candidate={candidate} />
      <Scrollable className={styles.details}>
        <h2>{name}</h2>
        <p>{description}</p>
        {supportList.length > 0 && (
          <>
            <h3>{$t('Supports:')}</h3>
            <ul>
              {supportList.map(entry => (
                <li key={entry}>{entry}</li>
              ))}
            </ul>
          </>
        )}
        {link && linkText && <a href={link}>{linkText}</a>}
      </Scrollable>
    </aside>
  );
}
