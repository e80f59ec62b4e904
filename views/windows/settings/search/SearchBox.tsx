/*
 * Draws the search field of the settings and, below it, a message for a search without results;
 * the text itself belongs to the caller.
 */
import { Input } from 'antd';
import { $t } from 'services/i18n';
import styles from './search.module.css';

interface SearchBoxProps {
  value: string;
  onChange: (text: string) => void;
  /** No page has the text. */
  isInVain: boolean;
}

/**
 * The status element stays mounted and only its content changes, which lets screen readers
 * announce the message.
 */
export const SearchBox = ({ value, onChange, isInVain }: SearchBoxProps) => (
  <search className={styles.box}>
    <Input
      value={value}
      onChange={event => onChange(event.target.value)}
      placeholder={$t('Search')}
      aria-label={$t('Search')}
      prefix={<i className="icon-search" aria-hidden />}
      allowClear
    />
    <div role="status">
      {isInVain && <p>{$t('No elements found. Consider changing the search query.')}</p>}
    </div>
  </search>
);
