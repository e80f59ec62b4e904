import { type SubMenuProps as KitSubMenuProps, Menu } from 'antd';
import type { CSSProperties, ReactNode } from 'react';
import styles from './SubMenu.module.css';

interface SubMenuProps extends Omit<KitSubMenuProps, 'title'> {
  title: string;
  style?: CSSProperties;
  children?: ReactNode;
}

/** An entry of the side navigation that opens further ones. */
export function SubMenu({ title, style, children, ...menuProps }: SubMenuProps) {
  return (
    <div className={styles.wrapper} title={title} style={style}>
      <Menu.SubMenu title={title} {...menuProps}>
        {children}
      </Menu.SubMenu>
    </div>
  );
}
