import type { ReactNode } from 'react';
import { ButtonTooltip } from 'views/shared/ButtonTooltip';
import styles from './Panel.module.css';

/** The line above an element's list. */
export const PanelHeader = ({ children }: { children: ReactNode }) => (
  <div className={styles.header}>{children}</div>
);

export const PanelTitle = ({ tooltip, children }: { tooltip?: string; children: string }) => (
  <ButtonTooltip title={tooltip} placement="bottomLeft">
    <h2 className={styles.title}>{children}</h2>
  </ButtonTooltip>
);

/** What follows it in the header lies at the right end. */
export const PanelSpacer = () => <span className="flex--grow" />;

export const EmptyList = ({ children }: { children: ReactNode }) => (
  <p className={styles.empty}>{children}</p>
);
