import { Empty } from 'antd';
import { useEffect, useState } from 'react';
import { $t } from 'services/i18n';
import { getLocalFileAddress } from 'shell/client/files';
import { useRealmObject } from 'views/hooks/use-realm-object';
import { useStoreState } from 'views/hooks/use-store-state';
import { useChildWindowParams } from 'views/hooks/use-window-params';
import { Services } from 'views/services';
import { FileInput } from 'views/shared/inputs';
import { ModalLayout } from 'views/shared/ModalLayout';
import { Scrollable } from 'views/shared/Scrollable';
import styles from './IconLibraryProperties.module.css';

interface IconSettings {
  folder?: string;
  activeIcon?: string;
}

type Listing = string[] | 'loading' | 'failed';

const listIcons = (folder: string): Promise<Listing> =>
  Services.SourcesService.actions.return.listIcons(folder).catch(() => 'failed');

const getFileName = (path: string) => path.split(/[\\/]/).at(-1);

interface IconGridProps {
  icons: Listing;
  selected?: string;
  onSelect: (path: string) => void;
}

function IconGrid({ icons, selected, onSelect }: IconGridProps) {
  if (icons === 'loading') return null;
  if (icons === 'failed') {
    return <p role="alert">{$t('An error has occured, please try re-opening this window')}</p>;
  }
  if (icons.length === 0) {
    return (
      <Empty image={Empty.PRESENTED_IMAGE_SIMPLE} description={$t('No icons to choose from')} />
    );
  }
  return (
    <Scrollable className={styles.icons}>
      {icons.map(path => (
        <button
          key={path}
          type="button"
          className={styles.cell}
          title={getFileName(path)}
          aria-pressed={path === selected}
          onClick={() => onSelect(path)}
        >
          <img src={getLocalFileAddress(path)} alt={getFileName(path)} loading="lazy" />
        </button>
      ))}
    </Scrollable>
  );
}

/** Chooses which picture of a folder a custom icon shows. Designers also choose the folder. */
export default function IconLibraryProperties() {
  const { SourcesService, CustomizationService, WindowsService } = Services;
  const sourceId = useChildWindowParams<string>('sourceId');
  const getSource = () => SourcesService.views.getSource(sourceId);
  const { designerMode } = useRealmObject(CustomizationService.state);
  const { folder, activeIcon } = useStoreState<IconSettings>(() => ({
    ...getSource()?.getPropertiesManagerSettings(),
  }));
  // The source keeps its folder while the chosen one has no pictures.
  const [folderPath, setFolderPath] = useState(folder);
  const [firstFolder] = useState(folder);
  const [icons, setIcons] = useState<Listing>(folder ? 'loading' : []);

  useEffect(() => {
    if (firstFolder) void listIcons(firstFolder).then(setIcons);
  }, [firstFolder]);

  async function chooseFolder(chosen: string) {
    setFolderPath(chosen);
    const found = await listIcons(chosen);
    setIcons(found);
    if (!Array.isArray(found) || found.length === 0) return;
    getSource()?.setPropertiesManagerSettings({ folder: chosen, activeIcon: found[0] });
  }

  return (
    <ModalLayout
      onOk={() => WindowsService.actions.closeChildWindow()}
      fixedChild={
        <div className={styles.large}>
          {activeIcon && (
            <img src={getLocalFileAddress(activeIcon)} alt={getFileName(activeIcon)} />
          )}
        </div>
      }
    >
      <div className={styles.body}>
        {designerMode && (
          <FileInput
            name="folder"
            aria-label={$t('Folder')}
            nolabel
            directory
            filters={[{ name: $t('Images'), extensions: ['jpg', 'png', 'gif'] }]}
            value={folderPath}
            onChange={chooseFolder}
          />
        )}
        <IconGrid
          icons={icons}
          selected={activeIcon}
          onSelect={path => getSource()?.setPropertiesManagerSettings({ activeIcon: path })}
        />
      </div>
    </ModalLayout>
  );
}
