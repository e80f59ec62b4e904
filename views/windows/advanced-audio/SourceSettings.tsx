import { type ComponentProps, useState } from 'react';
import { $t } from 'services/i18n';
import { useStoreState } from 'views/hooks/use-store-state';
import { useChildWindowParams } from 'views/hooks/use-window-params';
import { Services } from 'views/services';
import styles from './AdvancedAudio.module.css';
import { PanelForm } from './PanelForm';
import { PanelHeader } from './PanelHeader';

function Panel(props: ComponentProps<typeof PanelHeader>) {
  const { sourceId, isOpen } = props;
  const name = useStoreState(() => Services.SourcesService.views.getSource(sourceId)?.name);
  // Once built, the form stays: a test goes on while the user looks at another source.
  const [hasForm, setHasForm] = useState(false);
  if (isOpen && !hasForm) setHasForm(true);
  return (
    <section aria-label={name} className={styles.panel}>
      <PanelHeader {...props} />
      <div className={styles.form} hidden={!isOpen}>
        {hasForm && <PanelForm sourceId={sourceId} />}
      </div>
    </section>
  );
}

/** Everything that is heard in the active scene. One source at most is open. */
export function SourceSettings() {
  const sourceIds = useStoreState(() => [
    ...new Set(Services.AudioService.views.sourcesForCurrentScene.map(({ sourceId }) => sourceId)),
  ]);
  const [openId, setOpenId] = useState(useChildWindowParams<string | undefined>('sourceId'));

  if (sourceIds.length === 0) return <p className="whisper">{$t('This scene has no sound.')}</p>;
  return sourceIds.map(id => (
    <Panel
      key={id}
      sourceId={id}
      isOpen={id === openId}
      onToggle={() => setOpenId(id === openId ? undefined : id)}
    />
  ));
}
