import { Button, Table } from 'antd';
import type { ReactNode } from 'react';
import { $t } from 'services/i18n';
import type { LoadedApp } from 'services/platform-apps';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { IconButton } from 'views/shared/IconButton';
import styles from './InstalledApps.module.css';

interface Row {
  key: string;
  icon: ReactNode;
  name: string;
  version: string;
  buttons: ReactNode;
}

function AppButtons({ id, enabled }: Pick<LoadedApp, 'id' | 'enabled'>) {
  const { PlatformAppsService } = Services;
  const { actions } = PlatformAppsService;
  const hasUnpackedCopy = useStoreState(() => PlatformAppsService.views.unpackedApp?.id === id);
  return (
    <div className="button-container button-container--right">
      {enabled && (
        <Button
          icon={<i className="icon-reset" aria-hidden />}
          onClick={() => actions.refreshApp(id)}
        >
          {$t('Reload')}
        </Button>
      )}
      {!hasUnpackedCopy && (
        <Button
          className={enabled ? 'button--soft-warning' : undefined}
          onClick={() => actions.setEnabled(id, !enabled)}
        >
          {enabled ? $t('Disable') : $t('Enable')}
        </Button>
      )}
      {hasUnpackedCopy && !enabled && (
        <>
          <Button disabled>{$t('Unpacked vers loaded')}</Button>
          <IconButton
            icon="icon-question"
            placement="left"
            title={$t('You must unload unpacked version before enabling this app.')}
          />
        </>
      )}
    </div>
  );
}

const detectorRow = (version: string): Row => ({
  key: 'highlight detector',
  icon: (
    <div className={styles.aiHighlighterThumbnail}>
      <i className="icon-highlighter" aria-hidden />
    </div>
  ),
  name: 'Quillmarch AI Highlighter',
  version,
  buttons: (
    <Button
      className="button--soft-warning"
      onClick={() => Services.HighlighterService.actions.uninstallAiHighlighter()}
    >
      {$t('Uninstall')}
    </Button>
  ),
});

/** The apps from the store, and the highlight detector. */
export function InstalledApps() {
  const { HighlighterService, PlatformAppsService } = Services;
  const apps = useStoreState(() =>
    PlatformAppsService.views.productionApps.map(({ id, icon, enabled, manifest }) => ({
      ...{ id, icon, enabled },
      name: manifest.name,
      version: String(manifest.version),
    })),
  );
  const detectorVersion = useStoreState(() => HighlighterService.views.highlighterVersion);

  const rows = apps.map<Row>(({ id, icon, enabled, name, version }) => ({
    key: id,
    icon: icon ? <img src={icon} alt="-" width={50} className={styles.icon} /> : '-',
    name,
    version,
    buttons: <AppButtons id={id} enabled={enabled} />,
  }));
  return (
    <Table<Row>
      pagination={false}
      dataSource={detectorVersion ? [...rows, detectorRow(detectorVersion)] : rows}
      columns={[
        { title: $t('Icon'), dataIndex: 'icon', width: 70 },
        { title: $t('Name'), dataIndex: 'name' },
        { title: $t('Vers'), dataIndex: 'version' },
        { dataIndex: 'buttons' },
      ]}
    />
  );
}
