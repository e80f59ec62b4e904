/*
 * Draws the sections of the showcase's current tab as panels that can be folded, each with its
 * tiles or a prompt to log in. The caller decides which sections there are; the grid itself
 * remembers only which ones the user has closed.
 */
import { Button, Collapse, Empty } from 'antd';
import { useState } from 'react';
import { $t } from 'services/i18n';
import { logIn } from 'views/root/side-nav/tools';
import { BrambleSvg } from 'views/shared/BrambleSvg';
import { Scrollable } from 'views/shared/Scrollable';
import styles from './SourceShowcase.module.css';
import { SourceTag } from './SourceTag';
import type { Section, Tab } from './sections';

function LoginPrompt() {
  return (
    <Empty
      image={<BrambleSvg style={{ fill: 'var(--icon)' }} />}
      description={$t('You must be logged in to use Widgets')}
    >
      <Button onClick={logIn}>{$t('Click here to log in')}</Button>
    </Empty>
  );
}

function Tiles({ tiles }: Pick<Section, 'tiles'>) {
  // Missing tiles stand for a login that is needed. An empty list is something else and draws no
  // prompt.
  if (!tiles) return <LoginPrompt />;
  return (
    <div className={styles.tiles}>
      {tiles.map(tile => (
        <SourceTag key={[tile.key, tile.appId, tile.appSourceId].join()} candidate={tile} />
      ))}
    </div>
  );
}

/** The sections of one tab. A section that the user has closed stays so on the other tabs. */
export function SourceGrid({ tab, sections }: { tab: Tab; sections: Section[] }) {
  // Holds closed keys and not open ones, so a section that appears for the first time is open.
  // With "b" closed on another tab, closing "a" here gives "b" and "a", as neither is among the
  // open keys.
  const [closed, setClosed] = useState<string[]>([]);
  const keys = sections.map(({ key }) => key);
  // A section named like its tab is held open and loses its arrow.
  const isOnlyThing = (section: Section) => section.key === tab;

  // The key gives each tab a new scroll area, while `closed` lives outside it and survives.
  // `every` is true for an empty list, so having no sections at all also shows the message.
  return (
    <Scrollable key={tab} className={styles.grid}>
      {sections.every(section => !section.tiles && !isOnlyThing(section)) && (
        <p role="status" className={styles.nothing}>
          {$t('No source matches your search.')}
        </p>
      )}
      <Collapse
        ghost
        classNames={{ header: styles.sectionHeader, body: styles.sectionBody }}
        activeKey={sections
          .filter(section => isOnlyThing(section) || !closed.includes(section.key))
          .map(({ key }) => key)}
        onChange={open =>
          setClosed([...new Set([...closed, ...keys])].filter(key => !open.includes(key)))
        }
        items={sections.map(section => ({
          key: section.key,
          label: section.title,
          children: <Tiles tiles={section.tiles} />,
          ...(isOnlyThing(section) && { showArrow: false, collapsible: 'icon' }),
        }))}
      />
    </Scrollable>
  );
}
