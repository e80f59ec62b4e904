import cx from 'classnames';
import { $t } from 'services/i18n';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { askForName } from './ask-for-name';
import styles from './ManageSceneCollections.module.css';

interface TileProps {
  icon: string;
  title: string;
  explanation: string;
  isWide?: boolean;
  disabled?: boolean;
  onClick: () => void;
}

const Tile = ({ icon, title, explanation, isWide, ...button }: TileProps) => (
  <button {...button} type="button" className={cx(styles.tile, { [styles.wide]: isWide })}>
    <i className={icon} aria-hidden />
    <strong>{title}</strong>
    <span>{explanation}</span>
  </button>
);

/** The ways to a new collection. */
export function NewCollectionTiles() {
  const { SceneCollectionsService, NavigationService, UserService, WindowsService } = Services;
  const isLoggedIn = useStoreState(() => UserService.views.isLoggedIn);

  async function startFresh() {
    const name = await askForName(SceneCollectionsService.suggestName('Scenes'));
    SceneCollectionsService.actions.create({ name });
  }

  function browseOverlays() {
    NavigationService.actions.navigate('BrowseOverlays');
    WindowsService.actions.closeChildWindow();
  }

  return (
    <div className={styles.tiles}>
      <Tile
        icon="icon-add"
        title={$t('Start Fresh')}
        explanation={$t('Start fresh and build from scratch')}
        onClick={startFresh}
      />
      <Tile
        icon="icon-themes"
        title={$t('Overlays')}
        explanation={
          isLoggedIn
            ? $t('Choose a template from our overlay library')
            : $t('Log in to choose a template from our overlay library')
        }
        disabled={!isLoggedIn}
        onClick={browseOverlays}
      />
      <Tile
        isWide
        icon="fas fa-file-import"
        title={$t('Import from OBS')}
        explanation={$t('Load existing scenes from OBS')}
        onClick={() => Services.ObsImporterService.actions.import()}
      />
      <Tile
        isWide
        icon="fab fa-twitch"
        title={$t('Import from Twitch Studio')}
        explanation={$t('Load existing scenes from Twitch Studio')}
        onClick={() => Services.TwitchStudioImporterService.actions.import()}
      />
    </div>
  );
}
