import { Button, Modal } from 'antd';
import { useEffect, useState } from 'react';
import type { MediaFact } from 'services/theme-audit';
import { usePageHold } from 'views/hooks/use-page-hold';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import Display from 'views/shared/Display';
import { confirmAsync } from 'views/shared/modals';
import { Scrollable } from 'views/shared/Scrollable';
import { Tabs } from 'views/shared/Tabs';
import { rate, rateFile, rateSources, type Stat } from './stats';
import styles from './ThemeAudit.module.css';

const airWarning = {
  title: 'Put this file alone on air?',
  content:
    'You are live or recording. Until you close the inspection, this file replaces your scenes there.',
  okText: 'Put on Air',
};

/** Tells the makers of themes what would make a collection heavy. It isn't translated. */
export default function ThemeAudit() {
  const { SceneCollectionsService, ThemeAuditService } = Services;
  const name = useStoreState(() => SceneCollectionsService.activeCollection?.name);
  const [tab, setTab] = useState('overview');
  const [facts, setFacts] = useState<MediaFact[]>();
  const [inspected, setInspected] = useState<MediaFact>();

  usePageHold(holdId => ThemeAuditService.actions.suspendFileCaching(holdId));
  useEffect(() => {
    void Services.ThemeAuditService.actions.return.readMediaFacts().then(setFacts);
  }, []);

  async function inspect(fact: MediaFact) {
    const isOnAir = await ThemeAuditService.actions.return.isOnAir();
    if (!isOnAir || (await confirmAsync(airWarning))) setInspected(fact);
  }

  const tabs = [
    { key: 'overview', label: 'Overview' },
    { key: 'media', label: 'Media Sources' },
  ];
  return (
    <Scrollable>
      <div className={styles.audit}>
        <h1>Theme Audit: {name}</h1>
        <Tabs tabs={tabs} value={tab} onChange={setTab} />
        {tab === 'overview' && <Overview />}
        {tab === 'media' &&
          (facts ? <MediaSources facts={facts} onInspect={inspect} /> : <p>Loading...</p>)}
      </div>
      {inspected && <Inspection fact={inspected} onClose={() => setInspected(undefined)} />}
    </Scrollable>
  );
}

function StatLine({ label, value, level }: Stat) {
  return (
    <div className={styles.stat} data-level={level}>
      <b>{label}:</b> {value}
      {level !== 'OK' && <i className="icon-error" role="img" aria-label={level} title={level} />}
    </div>
  );
}

const toLine = (stat: Stat) => <StatLine key={stat.label} {...stat} />;

function Overview() {
  const types = useStoreState(() => Services.SourcesService.views.sources.map(({ type }) => type));
  return (
    <section className="section">
      <h2>Overall Stats</h2>
      {rateSources(types).map(toLine)}
    </section>
  );
}

function MediaSources(props: { facts: MediaFact[]; onInspect(fact: MediaFact): void }) {
  const scenes = useStoreState(() =>
    Services.ScenesService.views.scenes.map(({ id, name }) => ({ id, name })),
  );
  return scenes.map(scene => {
    const facts = props.facts.filter(({ sceneId }) => sceneId === scene.id);
    return (
      <section key={scene.id} className="section" aria-label={scene.name}>
        <h2>{scene.name}</h2>
        <StatLine {...rate('Media Source Count', facts.length)} />
        {facts.map(fact => (
          <div key={fact.itemId} className={styles.file}>
            <div className={styles.source}>
              <i className="icon-fps" aria-hidden />
              <b>{fact.name}</b>
              <Button size="small" onClick={() => props.onInspect(fact)}>
                Inspect
              </Button>
            </div>
            <div className={styles.figures}>
              {fact.figures ? (
                rateFile(fact.figures).map(toLine)
              ) : (
                <StatLine label="File" value="Can't be read as a video" level="WARN" />
              )}
            </div>
          </div>
        ))}
      </section>
    );
  });
}

function Inspection({ fact, onClose }: { fact: MediaFact; onClose(): void }) {
  const { PerformanceService, ThemeAuditService } = Services;
  const cpuPercent = useStoreState(() => PerformanceService.views.cpuPercent);
  usePageHold(holdId => ThemeAuditService.actions.inspect(holdId, fact.id));
  return (
    <Modal
      open
      centered
      width={780}
      closable={false}
      title={fact.name}
      onOk={onClose}
      onCancel={onClose}
    >
      <Display sourceId={fact.id} style={{ height: 400 }} />
      <div className={styles.load}>CPU: {cpuPercent}%</div>
    </Modal>
  );
}
