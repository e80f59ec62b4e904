import { useState } from 'react';
import type { DescribedHotkey, KeyBinding } from 'services/hotkeys/records';
import { $t } from 'services/i18n';
import { nameCombination } from 'shell/client/keys';
import { v4 as uuid } from 'uuid';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { IconButton } from 'views/shared/IconButton';
import { HotkeyBinding } from 'views/shared/inputs/HotkeyBinding';
import styles from './Hotkeys.module.css';

export type OnRebind = (hotkey: DescribedHotkey, bindings: KeyBinding[]) => void;

const unbound: KeyBinding = {
  key: '',
  modifiers: { alt: false, ctrl: false, shift: false, meta: false },
};

const createLine = (binding: KeyBinding) => ({ id: uuid(), binding });

/** The key that does it, where the desktop decides on that. */
function GivenKey({ binding: { key, modifiers } }: { binding: KeyBinding }) {
  const keys = useStoreState(() => Services.HotkeysService.state.desktopKeys?.keys);
  const given = keys?.[nameCombination(key, modifiers)];
  if (given === undefined) return null;
  return (
    <span className={styles.given}>
      {given ? $t('On your desktop: %{key}', { key: given }) : $t('Your desktop has no key for it')}
    </span>
  );
}

interface HotkeyProps {
  hotkey: DescribedHotkey;
  owner?: string;
  onRebind: OnRebind;
}

/** One action, with a line for each of its bindings; never less than one. */
export function Hotkey({ hotkey, owner, onRebind }: HotkeyProps) {
  const [lines, setLines] = useState(() =>
    (hotkey.bindings.length > 0 ? hotkey.bindings : [unbound]).map(createLine),
  );

  function change(next: typeof lines) {
    setLines(next);
    onRebind(
      hotkey,
      next.map(({ binding }) => binding),
    );
  }
  const bind = (at: number, binding: KeyBinding) =>
    change(lines.with(at, { ...lines[at], binding }));
  const remove = (at: number) =>
    lines.length > 1 ? change(lines.toSpliced(at, 1)) : bind(at, unbound);

  return (
    <fieldset aria-label={hotkey.description} className={styles.hotkey}>
      {lines.map(({ id, binding }, at) => (
        <div key={id} className={styles.line}>
          <HotkeyBinding
            {...{ hotkey, binding, owner }}
            style={{ width: '100%' }}
            onBind={next => bind(at, next)}
          />
          <IconButton
            icon="fas fa-plus"
            title={$t('Add a binding')}
            onClick={() => change(lines.toSpliced(at + 1, 0, createLine(unbound)))}
          />
          <IconButton
            icon="fas fa-minus"
            title={$t('Remove this binding')}
            onClick={() => remove(at)}
          />
          <GivenKey binding={binding} />
        </div>
      ))}
    </fieldset>
  );
}
