import cx from 'classnames';
import { useState } from 'react';
import { type DescribedHotkey, getHotkeyHash } from 'services/hotkeys/records';
import { $t } from 'services/i18n';
import type { CanvasDisplay } from 'services/video/canvas-display';
import { Tabs } from 'views/shared/Tabs';
import { onDisplay } from './filter-hotkeys';
import { Hotkey, type OnRebind } from './Hotkey';

interface HotkeyGroupProps {
  hotkeys: DescribedHotkey[];
  /** With one the group can be opened and closed, except in a search. */
  title?: string;
  isSearch: boolean;
  /** The search only reads the descriptions: a large collection has thousands of rows. */
  scanning: boolean;
  isDualOutputMode: boolean;
  /** Only for a scene. */
  isDualOutputScene?: boolean;
  onRebind: OnRebind;
}

/** The hotkeys of one scene or source, the general ones or those of the markers. */
export function HotkeyGroup(props: HotkeyGroupProps) {
  const { hotkeys, title, isSearch, isDualOutputMode, isDualOutputScene, onRebind } = props;
  const [isOpen, setOpen] = useState(false);
  const [display, setDisplay] = useState<CanvasDisplay>('horizontal');
  if (isSearch && isOpen) setOpen(false);

  const hasHeader = title !== undefined && !isSearch;
  const hasCanvases = isDualOutputMode && isDualOutputScene !== undefined;
  const shown =
    hasCanvases && isSearch ? hotkeys : onDisplay(hotkeys, hasCanvases ? display : 'horizontal');
  if (props.scanning) return shown.map(one => <p key={getHotkeyHash(one)}>{one.description}</p>);
  if (!hasHeader && shown.length === 0) return null;

  const canvasChoice = isDualOutputScene ? (
    <Tabs value={display} onChange={tab => setDisplay(tab as CanvasDisplay)} />
  ) : (
    <p>
      {$t(
        'This scene has not been converted for Dual Output. Please make the scene active to add vertical sources.',
      )}
    </p>
  );
  return (
    <section className="section" aria-label={title}>
      {hasHeader && (
        <h3>
          <button
            type="button"
            className="section-title--dropdown"
            aria-expanded={isOpen}
            onClick={() => setOpen(!isOpen)}
          >
            <i
              className={cx('section-title__icon fas', isOpen ? 'fa-minus' : 'fa-plus')}
              aria-hidden
            />
            {title}
          </button>
        </h3>
      )}
      {(isOpen || !hasHeader) && (
        <div className={cx('section-content', { 'section-content--opened': isOpen })}>
          {isOpen && hasCanvases && canvasChoice}
          {shown.map(hotkey => (
            <Hotkey
              key={getHotkeyHash(hotkey)}
              {...{ hotkey, onRebind }}
              owner={isSearch ? title : undefined}
            />
          ))}
        </div>
      )}
    </section>
  );
}
