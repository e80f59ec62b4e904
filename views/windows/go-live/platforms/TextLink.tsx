import cx from 'classnames';
import type { ReactNode } from 'react';
import styles from './forms.module.css';

interface TextLinkProps {
  onClick(): void;
  /** Inside a `Translate`. */
  slot?: string;
  children?: ReactNode;
}

export const TextLink = (props: TextLinkProps) => (
  <button {...props} type="button" className={cx('link', styles.textLink)} />
);
