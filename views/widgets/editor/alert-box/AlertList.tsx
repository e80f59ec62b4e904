/*
 * Draws the left column of the alert box: a menu to add an alert, the global settings, and a row
 * for each kind of alert the account has. The selected kind unfolds into tiles for its variations,
 * which can be picked, renamed and removed. Selection, the open menu and the name being edited
 * live in the alert box module, so the tiles and rows keep no state of their own. Names and
 * switches are read from the widget settings and written back there.
 */
import { Button, Dropdown, Switch } from 'antd';
import cx from 'classnames';
import { useEffect, useRef } from 'react';
import { $t } from 'services/i18n';
import { alertNameMap } from 'services/widgets/settings/alert-box/alert-kinds';
import type { AlertVariation } from 'services/widgets/settings/alert-box/variation';
import { IconButton } from 'views/shared/IconButton';
import { useWidgetSettings } from '../widget-settings';
import styles from './AlertList.module.css';
import { defaultIdOf, useAlertBoxEditor } from './alert-box-editor';

/** Where two platforms' alerts have one name, the menu would offer it twice. */
function getNames(): Record<string, string> {
  // The later entry wins, so `fbfollows` replaces the name from the map and leaves the others as
  // they are.
  return { ...alertNameMap(), fbfollows: $t('Facebook Follows') };
}

/**
 * Holds no draft: each keystroke goes through `rename` into the settings, and the new name comes
 * back as `name`. Leaving the field just ends the editing and has nothing to store.
 */
function NameField({ id, name }: { id: string; name: string }) {
  const { rename, setEditingName } = useAlertBoxEditor();
  const field = useRef<HTMLInputElement>(null);
  // Runs once, when the name turns into a field, so typing replaces the whole name at once.
  // Repeated on later renders it would select the text again after each letter.
  useEffect(() => {
    field.current?.focus();
    field.current?.select();
  }, []);
  // Enter only takes the focus away, and the blur handler then closes the field. Enter and a click
  // elsewhere thus end the editing in the same way.
  return (
    <input
      ref={field}
      className={styles.name}
      aria-label={$t('Name')}
      value={name}
      onChange={event => rename(id, event.target.value)}
      onKeyDown={event => event.key === 'Enter' && event.currentTarget.blur()}
      onBlur={() => setEditingName(null)}
    />
  );
}

function VariationTile({ variation }: { variation: AlertVariation }) {
  const { selectedAlert, selectedId, editingName, selectVariation, removeVariation, editName } =
    useAlertBoxEditor();
  // The module keeps ids as text, so the id is converted before it is compared or handed on; a
  // numeric id would never equal `selectedId`.
  const id = String(variation.id);
  // A variation may lack settings or an image, and its tile then has an empty picture that can
  // still be clicked. The test for ".webm" looks anywhere in the address, so a query after the
  // extension does no harm. The video is muted because browsers hold back autoplay with sound.
  const src = variation.settings?.image?.href;
  // The default variation gets no buttons to rename or remove it, since the selection falls back
  // to it when another one is removed.
  return (
    <div className={cx(styles.tile, { [styles.active]: id === selectedId })}>
      <button
        type="button"
        className={styles.picture}
        aria-label={variation.name}
        aria-current={id === selectedId}
        onClick={() => selectVariation(id)}
      >
        {src &&
          (src.includes('.webm') ? (
            <video src={src} loop muted autoPlay />
          ) : (
            <img src={src} alt="" />
          ))}
      </button>
      <div className={styles.strip}>
        {editingName === id ? (
          <NameField id={id} name={variation.name} />
        ) : (
          <span className={styles.name}>{variation.name}</span>
        )}
        {id !== defaultIdOf(selectedAlert) && (
          <>
            <IconButton icon="icon-edit" title={$t('Rename')} onClick={() => editName(id)} />
            <IconButton
              icon="icon-trash"
              title={$t('Remove')}
              onClick={() => removeVariation(id)}
            />
          </>
        )}
      </div>
    </div>
  );
}

function KindEntry({ kind, name }: { kind: string; name: string }) {
  const { read, write } = useWidgetSettings();
  // `variations` belongs to the selected kind and not to `kind`, which is why the tiles are drawn
  // under the selected row alone.
  const { selectedAlert, variations, selectAlertType } = useAlertBoxEditor();
  const isSelected = kind === selectedAlert;
  // The switch stands beside the title button, not inside it, so turning a kind on or off neither
  // selects nor folds it.
  return (
    <>
      <div className={cx(styles.row, { [styles.active]: isSelected })}>
        <button
          type="button"
          className={styles.title}
          title={name}
          aria-expanded={isSelected}
          onClick={() => selectAlertType(kind)}
        >
          <i className={isSelected ? 'icon-subtract' : 'icon-add'} aria-hidden />
          <span className="two-lines">{name}</span>
        </button>
        <Switch
          size="small"
          aria-label={name}
          checked={!!read(kind, 'enabled')}
          onChange={isOn => write([kind, 'enabled'], isOn)}
        />
      </div>
      {isSelected &&
        variations.map(variation => <VariationTile key={variation.id} variation={variation} />)}
    </>
  );
}

/** The kinds of alerts, and under the selected one its variations. */
export function AlertList() {
  // The menu's open state is toggled for clicks on the button or outside the menu, not for a
  // choice in it. `addAlert` closes the menu by itself, and a toggle on top of that would flip the
  // state a second time.
  const {
    alertTypes,
    selectedAlert,
    addAlertMenuOpen,
    toggleAddAlertMenu,
    addAlert,
    selectAlertType,
  } = useAlertBoxEditor();
  const names = getNames();
  // The menu and the rows below use the same list, so a kind that the account lacks can be neither
  // added nor opened.
  const items = alertTypes.map(key => ({ key, label: names[key] }));
  return (
    <>
      <div className={styles.row}>
        <Dropdown
          trigger={['click']}
          open={addAlertMenuOpen}
          onOpenChange={(_, { source }) => source === 'trigger' && toggleAddAlertMenu()}
          menu={{ items, className: styles.menu, onClick: ({ key }) => addAlert(key) }}
        >
          <Button block className={styles.add} icon={<i className="icon-add" aria-hidden />}>
            {$t('Alert')}
          </Button>
        </Dropdown>
      </div>
      <div className={cx(styles.row, { [styles.active]: selectedAlert === 'general' })}>
        <button
          type="button"
          className={styles.title}
          aria-current={selectedAlert === 'general'}
          onClick={() => selectAlertType('general')}
        >
          {$t('Global Settings')}
        </button>
      </div>
      {alertTypes.map(kind => (
        <KindEntry key={kind} kind={kind} name={names[kind]} />
      ))}
    </>
  );
}
