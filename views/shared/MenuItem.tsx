import { type MenuItemProps as KitMenuItemProps, Menu } from 'antd';
import cx from 'classnames';
import styles from './MenuItem.module.css';

interface MenuItemProps extends Omit<KitMenuItemProps, 'title' | 'type'> {
  title: string;
  type?: 'item' | 'submenu' | 'app';
}

/** An entry of the side navigation. */
export function MenuItem({ title, type = 'item', style, ...itemProps }: MenuItemProps) {
  const looks = { [styles.outermost]: type !== 'submenu', [styles.app]: type === 'app' };
  return (
    <div role="none" className={cx(styles.wrapper, looks)} title={title} style={style}>
      <Menu.Item {...itemProps} aria-label={title} title={false} />
    </div>
  );
}
