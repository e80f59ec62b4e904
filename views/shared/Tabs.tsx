import { Tabs as KitTabs } from 'antd';
import { type CSSProperties, useState } from 'react';
import { $t } from 'services/i18n';

interface TabsProps {
  /** Without names, the two canvases. */
  tabs?: string[];
  onChange?: (tab: string) => void;
  style?: CSSProperties;
  tabStyle?: CSSProperties;
}

const canvasTabs = () => [
  { key: 'horizontal', label: $t('Horizontal'), icon: <i className="icon-desktop" /> },
  { key: 'vertical', label: $t('Vertical'), icon: <i className="icon-phone-case" /> },
];

/** A row of tabs; its owner shows what belongs to the chosen one. */
export function Tabs({ tabs, onChange, style, tabStyle }: TabsProps) {
  const items = tabs?.map(name => ({ key: name, label: $t(name) })) ?? canvasTabs();
  const [activeKey, setActiveKey] = useState(items[0].key);
  const choose = (key: string) => {
    setActiveKey(key);
    onChange?.(key);
  };
  return (
    <KitTabs
      activeKey={activeKey}
      onChange={choose}
      style={style}
      items={items.map(item => ({ ...item, style: tabStyle }))}
    />
  );
}
