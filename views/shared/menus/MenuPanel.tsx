import { Menu } from 'antd';
import { type KeyboardEvent, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { getOS, OS } from 'services/utils';
import type { Area } from 'util/rect';
import { placeMenu, windowMargin, withoutIdleSeparators } from './layout';
import styles from './Menu.module.css';
import type { MenuEntry } from './menu';

interface MenuPanelProps {
  entries: MenuEntry[];
  /** Of a submenu: that of its entry. */
  label?: string;
  beside: Omit<Area, 'height'>;
  /** What takes the focus. A submenu that the pointer has opened leaves it where it is. */
  focus?: 'first entry' | 'panel';
  /** Closes this panel alone. */
  onBack(): void;
  /** Closes the whole menu. */
  onClose(): void;
}

type Submenu = Pick<MenuPanelProps, 'beside' | 'focus'> & { index: number };

/** The pointer may cross other entries on its way into a submenu. */
const hoverMilliseconds = 200;
/** Above the first entry of a panel. */
const padding = 4;

/** One level of a context menu, with the submenu that is open in it. */
export function MenuPanel({ label, beside, focus, onBack, onClose, ...props }: MenuPanelProps) {
  const entries = withoutIdleSeparators(props.entries);
  const panel = useRef<HTMLDivElement>(null);
  const hover = useRef<ReturnType<typeof setTimeout>>(undefined);
  const [submenu, setSubmenu] = useState<Submenu | null>(null);

  const rowOf = (index: number) =>
    panel.current!.querySelector<HTMLElement>(`[data-index="${index}"]`)!;
  const usable = entries.flatMap(({ type, enabled }, index) =>
    type === 'separator' || enabled === false ? [] : [index],
  );
  const focusRow = (index?: number) => index !== undefined && rowOf(index).focus();

  useLayoutEffect(() => {
    const element = panel.current!;
    const window = { width: innerWidth, height: innerHeight };
    const { x, y } = placeMenu(beside, element.getBoundingClientRect(), window);
    Object.assign(element.style, { left: `${x}px`, top: `${y}px` });
  }, [beside]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only when it is told to
  useLayoutEffect(() => {
    if (focus) panel.current!.focus();
    if (focus === 'first entry') focusRow(usable[0]);
  }, [focus]);
  useEffect(() => () => clearTimeout(hover.current), []);

  const showSubmenuOf = (index: number, focus?: Submenu['focus']) => {
    clearTimeout(hover.current);
    if (!entries[index].submenu?.length) return setSubmenu(null);
    const { x, width } = panel.current!.getBoundingClientRect();
    const y = rowOf(index).getBoundingClientRect().y - padding;
    setSubmenu({ index, focus, beside: { x, y, width } });
  };

  const choose = (index: number, focus?: Submenu['focus']) => {
    if (entries[index].submenu) return showSubmenuOf(index, focus);
    // First the focus goes back: the entry may act on it, or open a dialog.
    onClose();
    entries[index].click?.();
  };

  const point = (index: number) => {
    if (!usable.includes(index) || document.activeElement === rowOf(index)) return;
    rowOf(index).focus({ preventScroll: true });
    clearTimeout(hover.current);
    hover.current = setTimeout(() => showSubmenuOf(index), hoverMilliseconds);
  };

  const onKeyDown = (event: KeyboardEvent) => {
    // No key is for the shortcuts of the window, or for a dialog below.
    event.stopPropagation();
    event.preventDefault();
    const at = usable.findIndex(index => rowOf(index) === document.activeElement);
    const goTo = (index?: number) => {
      clearTimeout(hover.current);
      setSubmenu(null);
      focusRow(index);
    };
    switch (event.key) {
      case 'ArrowDown':
        return goTo(usable[(at + 1) % usable.length]);
      case 'ArrowUp':
        return goTo(usable.at(Math.max(at, 0) - 1));
      case 'Home':
        return goTo(usable[0]);
      case 'End':
        return goTo(usable.at(-1));
      case 'ArrowRight':
        return at >= 0 && showSubmenuOf(usable[at], 'first entry');
      case 'ArrowLeft':
        return label !== undefined && onBack();
      case 'Enter':
      case ' ':
        return at >= 0 && choose(usable[at], 'first entry');
      case 'Escape':
        return submenu ? goTo(submenu.index) : onBack();
      case 'Tab':
        return onClose();
      default: {
        if (event.key.length > 1 || event.ctrlKey) return;
        const following = [...usable.slice(at + 1), ...usable];
        const letter = event.key.toLowerCase();
        return goTo(following.find(i => entries[i].label?.toLowerCase().startsWith(letter)));
      }
    }
  };

  const items = entries.map((entry, index) => {
    if (entry.type === 'separator') return { key: index, type: 'divider' as const };
    const isCheckbox = entry.type === 'checkbox';
    return {
      key: index,
      label: <Row entry={entry} />,
      disabled: entry.enabled === false,
      role: isCheckbox ? 'menuitemcheckbox' : 'menuitem',
      'data-index': index,
      'aria-label': entry.label,
      'aria-checked': isCheckbox ? Boolean(entry.checked) : undefined,
      'aria-haspopup': entry.submenu && 'menu',
      'aria-expanded': entry.submenu && submenu?.index === index,
      onMouseMove: () => point(index),
      onClick: () => choose(index),
    };
  });

  return (
    <>
      <div
        ref={panel}
        className={styles.panel}
        style={{ maxHeight: `calc(100vh - ${2 * windowMargin}px)` }}
        tabIndex={-1}
        data-popup
        onKeyDownCapture={onKeyDown}
        onPointerLeave={() => submenu && clearTimeout(hover.current)}
      >
        <Menu items={items} selectable={false} tabIndex={-1} aria-label={label} />
      </div>
      {submenu && (
        <MenuPanel
          key={submenu.index}
          entries={entries[submenu.index].submenu!}
          label={entries[submenu.index].label ?? ''}
          beside={submenu.beside}
          focus={submenu.focus}
          onBack={() => {
            focusRow(submenu.index);
            setSubmenu(null);
          }}
          onClose={onClose}
        />
      )}
    </>
  );
}

function Row({ entry: { label, checked, accelerator, submenu } }: { entry: MenuEntry }) {
  return (
    <span className={styles.row}>
      <span className={styles.mark}>{checked && <i aria-hidden className="fa fa-check" />}</span>
      <span className={styles.label}>{label}</span>
      {accelerator && (
        <kbd>{accelerator.replace('CommandOrControl', getOS() === OS.Mac ? 'Cmd' : 'Ctrl')}</kbd>
      )}
      {submenu && <i aria-hidden className="fa fa-chevron-right" />}
    </span>
  );
}
