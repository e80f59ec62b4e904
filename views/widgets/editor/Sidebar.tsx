/*
 * Draws the column of settings beside the preview: slots that stay in sight, a list of sections,
 * and the form of the chosen section. A screen passes its sections in, and their labels serve both
 * as React keys and as the mark of what is chosen, so they must differ within one list. Contents
 * wait for the settings to load, except the source's own form, which does not depend on them.
 */
import { type ReactNode, useState } from 'react';
import { $t } from 'services/i18n';
import { Form } from 'views/shared/inputs';
import { Scrollable } from 'views/shared/Scrollable';
import { Loading } from '../common/Loading';
import { browserSourceProperties, SourcePropertiesForm } from '../common/SourcePropertiesForm';
import styles from './editor.module.css';
import { useWidgetSettings } from './widget-settings';

export interface Section {
  label: string;
  /** Drawn once the settings are loaded. */
  content: ReactNode;
}

export const topProperties = ['width', 'height', 'fps_custom'];
/**
 * The top row of the window draws `topProperties`, so they are left out here; otherwise one
 * property would have two inputs.
 */
const sourceProperties = browserSourceProperties.filter(name => !topProperties.includes(name));

function SourceProperties() {
  const { sourceId } = useWidgetSettings();
  return <SourcePropertiesForm sourceId={sourceId} names={sourceProperties} layout="vertical" />;
}

/**
 * One shared element, because `Sidebar` compares a section's content with it by identity. An
 * element made anew in `sourceSection` would never match, and the form would stay behind the
 * loading sign.
 */
const sourceContent = <SourceProperties />;

/** It works also when the settings could not be loaded. */
export const sourceSection = (): Section => ({ label: $t('Source'), content: sourceContent });

interface SidebarProps {
  navItems: Section[];
  slots?: Section[];
  selectedId?: string;
  /**
   * Hides the column but keeps it mounted, so the chosen section is still chosen when it comes
   * back.
   */
  hidden?: boolean | null;
}

export function Sidebar({ navItems, slots = [], selectedId, hidden }: SidebarProps) {
  const { isLoading, hasFailedToLoad, reload, flushSaves } = useWidgetSettings();
  const [currentSetting, updateCurrentSetting] = useState<string>();
  // A label that is no longer in the list, as when a section drops out for another variation,
  // falls back to the first section. The list must therefore not be empty.
  const current = navItems.find(({ label }) => label === currentSetting) ?? navItems[0];
  function choose(label: string) {
    updateCurrentSetting(label);
    // Edits still waiting are sent when the user moves to another section.
    void flushSaves();
  }
  // The key of the scrolled form joins the selected id and the label, so a change of either mounts
  // the form anew and no scroll position or half-typed text passes to the next one.
  return (
    <div className={styles.sidebar} hidden={!!hidden}>
      {slots.map(({ label, content }) => (
        <section key={label} aria-label={label} className={styles.slot}>
          <h3>{label}</h3>
          <Scrollable className={styles.slotBody}>{!isLoading && content}</Scrollable>
        </section>
      ))}
      <nav>
        <h3>{$t('Sources and Settings')}</h3>
        {navItems.map(({ label }) => (
          <button
            key={label}
            type="button"
            className={styles.entry}
            aria-current={label === current.label}
            onClick={() => choose(label)}
          >
            {label}
          </button>
        ))}
      </nav>
      <section aria-label={$t('Selected Properties')} className={styles.properties}>
        <h3>{$t('Selected Properties')}</h3>
        {isLoading && current.content !== sourceContent ? (
          <Loading hasFailed={hasFailedToLoad} onRetry={reload} />
        ) : (
          <Scrollable key={`${selectedId} ${current.label}`} className={styles.form}>
            <Form layout="vertical">{current.content}</Form>
          </Scrollable>
        )}
      </section>
    </div>
  );
}
