import { useState } from 'react';
import { $t } from 'services/i18n';
import { useSubscription } from 'views/hooks/timing';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { AutoProgressBar } from 'views/shared/AutoProgressBar';
import styles from './StudioEditor.module.css';

/** Stands in the previews' place while a scene's nodes get their vertical partners. */
export function DualOutputProgressBar() {
  const { DualOutputService, ScenesService } = Services;
  const total = useStoreState(() => {
    const { views } = ScenesService;
    return views.getSceneNodesBySceneId(views.activeSceneId)?.length || 1;
  });
  const [handled, setHandled] = useState(0);
  useSubscription(DualOutputService.sceneNodeHandled, count => setHandled(last => count ?? last));
  return (
    <div className={styles.noPreview}>
      <div className={styles.progress}>
        <AutoProgressBar percent={(handled / total) * 100} timeTarget={10_000} />
        <p>{$t('Loading scene...')}</p>
      </div>
    </div>
  );
}
