import { Alert } from 'antd';
import { useState } from 'react';
import { $t } from 'services/i18n';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { Scrollable } from 'views/shared/Scrollable';
import { Tabs } from 'views/shared/Tabs';
import styles from './AdvancedAudio.module.css';
import { GlobalSettings } from './GlobalSettings';
import { SourceSettings } from './SourceSettings';

function TrackWarning() {
  const isSameTrack = useStoreState(() => {
    const { vodTrackEnabled, streamTrack, vodTrack } = Services.SettingsService.views;
    return vodTrackEnabled && streamTrack === vodTrack;
  });
  if (!isSameTrack) return null;
  const warning = $t(
    'Your Stream and VOD Track are the same. This may result in unexpected audio behavior, go to Global Settings to change.',
  );
  return <Alert banner type="error" title={warning} />;
}

/** The sound of each source and of the whole studio. Every change counts at once. */
export default function AdvancedAudio() {
  const [tab, setTab] = useState('sources');
  const tabs = [
    { key: 'sources', label: $t('Source Settings') },
    { key: 'global', label: $t('Global Settings') },
  ];
  return (
    <div className={styles.window}>
      <TrackWarning />
      <Tabs tabs={tabs} value={tab} onChange={setTab} className={styles.tabs} />
      <Scrollable key={tab} className={styles.page}>
        {tab === 'sources' ? <SourceSettings /> : <GlobalSettings />}
      </Scrollable>
    </div>
  );
}
