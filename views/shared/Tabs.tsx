import { Tabs as KitTabs } from 'antd';
import cx from 'classnames';
import { type CSSProperties, type ReactNode, useState } from 'react';
import { $t } from 'services/i18n';
import styles from './Tabs.module.css';

interface Tab {
  key: string;
  label: ReactNode;
  icon?: ReactNode;
  /** Shown below the row; without it, the owner shows what belongs to the chosen tab. */
  children?: ReactNode;
}

interface TabsProps {
  /** A name is translated here. Without tabs, the two canvases. */
  tabs?: (string | Tab)[];
  /** With it the owner says which tab is chosen. */
  value?: string;
  onChange?: (tab: string) => void;
  className?: string;
  style?: CSSProperties;
  tabStyle?: CSSProperties;
}

const canvasTabs = (): Tab[] => [
  { key: 'horizontal', label: $t('Horizontal'), icon: <i className="icon-desktop" /> },
  { key: 'vertical', label: $t('Vertical'), icon: <i className="icon-phone-case" /> },
];

const toTab = (tab: string | Tab): Tab =>
  typeof tab === 'string' ? { key: tab, label: $t(tab) } : tab;

/** A row of tabs. Where they have content, that takes the rest of the parent's height. */
export function Tabs({ tabs, value, onChange, className, style, tabStyle }: TabsProps) {
  const items = tabs?.map(toTab) ?? canvasTabs();
  const [chosen, setChosen] = useState(items[0]?.key);
  const choose = (key: string) => {
    setChosen(key);
    onChange?.(key);
  };
  return (
    <KitTabs
      activeKey={value ?? chosen}
      onChange={choose}
      className={cx({ [styles.filling]: items.some(item => item.children) }, className)}
      style={style}
      items={items.map(item => ({ ...item, style: tabStyle }))}
    />
  );
}
