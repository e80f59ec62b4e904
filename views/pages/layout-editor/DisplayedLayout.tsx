import { useDraggable, useDroppable } from '@dnd-kit/core';
import { Input } from 'antd';
import cx from 'classnames';
import { $t } from 'services/i18n';
import { ELayoutElement } from 'services/layout/layout-data';
import { Services } from 'views/services';
import { findOccupant } from './arrangement';
import styles from './LayoutEditor.module.css';
import { useLayoutEditor } from './use-layout-editor';
import { getZones, placeZone, type Zone } from './zones';

/** Fills its zone, which is dragged by it. */
function Occupant({ element, zone }: { element: ELayoutElement; zone: Zone }) {
  const { setNodeRef, attributes, listeners } = useDraggable({ id: zone.slot, data: { element } });
  return (
    <button
      type="button"
      ref={setNodeRef}
      className={styles.occupant}
      {...attributes}
      {...listeners}
    >
      {Services.LayoutService.views.elementTitle(element)}
    </button>
  );
}

function UrlField() {
  const { browserUrl, setBrowserUrl } = useLayoutEditor();
  return (
    <div className={styles.urlField}>
      <Input
        aria-label={$t('Enter Target URL')}
        placeholder={$t('Enter Target URL')}
        value={browserUrl}
        onChange={event => setBrowserUrl(event.target.value)}
      />
    </div>
  );
}

function PlacementZone({ zone }: { zone: Zone }) {
  const element = findOccupant(useLayoutEditor().slottedElements, zone.slot);
  const { setNodeRef, isOver } = useDroppable({ id: zone.slot });
  return (
    <div
      ref={setNodeRef}
      data-zone={zone.slot}
      className={cx(styles.zone, { [styles.occupied]: element, [styles.highlight]: isOver })}
      style={placeZone(zone, 8)}
    >
      {element && <Occupant element={element} zone={zone} />}
      {element === ELayoutElement.Browser && <UrlField />}
    </div>
  );
}

export function DisplayedLayout() {
  const { currentLayout } = useLayoutEditor();
  return (
    <div className={styles.zones}>
      {getZones(currentLayout).map(zone => (
        <PlacementZone key={zone.slot} zone={zone} />
      ))}
    </div>
  );
}
