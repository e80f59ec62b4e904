import { Button, type ButtonProps } from 'antd';
import { $t } from 'services/i18n';
import type { PlatformName } from 'services/platforms';
import styles from './ConnectButton.module.css';

/** Links a platform, in whose colours it is drawn. */
export const ConnectButton = ({ platform, ...props }: ButtonProps & { platform: PlatformName }) => (
  <Button {...props} className={`button--${platform} ${styles[platform] ?? ''}`}>
    {$t('Connect')}
  </Button>
);
