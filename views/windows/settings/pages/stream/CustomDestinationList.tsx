import cx from 'classnames';
import { $t } from 'services/i18n';
import { isLocked } from 'services/settings/streaming/locked-keys';
import type { CustomDestinationRecord } from 'services/settings/streaming/records';
import { IconButton } from 'views/shared/IconButton';
import { useModule } from 'views/store';
import { CustomDestForm } from './CustomDestForm';
import styles from './Stream.module.css';
import { StreamSettingsModule } from './stream-settings-module';

const mostDestinations = 5;

/** A form opens at the end of the page, mostly below what is in sight. */
const reveal = (form: HTMLElement | null) => form?.scrollIntoView({ block: 'nearest' });

function CustomDestination(props: { index: number; destination: CustomDestinationRecord }) {
  const { index, destination } = props;
  const { editCustomDestMode, removeCustomDest, editCustomDest } = useModule(StreamSettingsModule);
  const isEdited = editCustomDestMode === index;
  return (
    <section className={cx('section', styles.destination)} aria-label={destination.name}>
      <div className={styles.row}>
        <i className={cx('fas fa-globe', styles.destinationLogo)} aria-hidden />
        <div className={cx(styles.text, styles.destinationName)}>
          <b>{destination.name}</b>
          <div>{destination.url}</div>
          {isLocked(destination) && <div>{$t('Its stream key is locked')}</div>}
        </div>
        {!isEdited && (
          <>
            <IconButton
              icon="icon-trash"
              title={$t('Remove')}
              onClick={() => removeCustomDest(index)}
            />
            <IconButton icon="icon-edit" title={$t('Edit')} onClick={() => editCustomDest(index)} />
          </>
        )}
      </div>
      {isEdited && (
        <div ref={reveal} className={styles.destinationForm}>
          <CustomDestForm />
        </div>
      )}
    </section>
  );
}

/** Servers beside the account's platforms. */
export function CustomDestinationList() {
  const { customDestinations, editCustomDestMode, addCustomDest } = useModule(StreamSettingsModule);
  const isFull = customDestinations.length >= mostDestinations;
  return (
    <>
      {customDestinations.map((destination, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a destination has nothing but its place
        <CustomDestination key={index} index={index} destination={destination} />
      ))}
      {editCustomDestMode === false && !isFull && (
        <button type="button" className={styles.addDestinationBtn} onClick={addCustomDest}>
          <i className={cx('icon-add', styles.plus)} aria-hidden />
          <span>{$t('Add Destination')}</span>
        </button>
      )}
      {isFull && <p>{$t('Maximum custom destinations has been added')}</p>}
      {editCustomDestMode === true && (
        <section ref={reveal} className="section">
          <CustomDestForm />
        </section>
      )}
    </>
  );
}
