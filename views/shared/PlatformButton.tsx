import { Button } from 'antd';
import cx from 'classnames';
import type { ReactNode } from 'react';
import styles from './PlatformButton.module.css';
import PlatformLogo, { type LogoPlatform, type LogoSize } from './PlatformLogo';

interface CommonProps {
  logoSize?: LogoSize;
  /** Shows a spinner in place of the logo; the button still takes clicks. */
  loading?: boolean;
  disabled?: boolean;
  onClick?: () => void;
}

interface PlatformButtonProps extends CommonProps {
  platform: LogoPlatform;
  className?: string;
  children?: ReactNode;
}

interface PlatformIconButtonProps extends CommonProps {
  platform?: LogoPlatform;
  /** The address of a picture, for what is no platform. */
  logo?: string;
  title?: string;
  name?: string;
}

const spinner = <i className="fas fa-spinner fa-spin" aria-hidden />;

/** The large button that logs in with a platform. */
export function PlatformButton({
  platform,
  logoSize,
  loading,
  children,
  ...props
}: PlatformButtonProps) {
  const isOurs = platform === 'quillmarch';
  return (
    <Button
      size="large"
      {...props}
      className={cx(styles.button, { [styles.ours]: isOurs }, props.className)}
    >
      {loading ? spinner : <PlatformLogo platform={platform} size={logoSize} nocolor={isOurs} />}
      <span>{children}</span>
      <i className="fas fa-arrow-right" aria-hidden />
    </Button>
  );
}

/** A square button that shows only the logo. */
export function PlatformIconButton({
  platform,
  logo,
  logoSize,
  loading,
  ...props
}: PlatformIconButtonProps) {
  const picture = platform ? (
    <PlatformLogo platform={platform} size={logoSize} />
  ) : (
    <img src={logo} alt="" width={16} height={16} />
  );
  return (
    <Button
      size="large"
      {...props}
      aria-label={props.title ?? props.name ?? platform}
      className={styles.iconButton}
      icon={loading ? spinner : picture}
    />
  );
}
