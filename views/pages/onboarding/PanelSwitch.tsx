import cx from 'classnames';
import { Translate } from 'views/shared/Translate';
import styles from './Connect.module.css';

/** A sentence whose marked words lead from the login to the sign-up, or back. */
export const PanelSwitch = ({ message, onClick }: { message: string; onClick(): void }) => (
  <Translate message={message}>
    <button slot="span" type="button" className={cx('link', styles.inlineLink)} onClick={onClick} />
  </Translate>
);
