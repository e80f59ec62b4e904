import { useDraggable } from '@dnd-kit/core';
import { $t } from 'services/i18n';
import { ELayout, ELayoutElement } from 'services/layout/layout-data';
import { Scrollable } from 'views/shared/Scrollable';
import { ElementLabel } from './ElementDrags';
import styles from './LayoutEditor.module.css';
import { useLayoutEditor } from './use-layout-editor';
import { getZones, placeZone } from './zones';

const getLayoutTitles = (): Record<ELayout, string> => ({
  Default: $t('Default'),
  TwoPane: $t('Two side panes'),
  Classic: $t('Classic'),
  FourByFour: $t('Two rows of two'),
  Triplets: $t('Three columns'),
  OnePane: $t('Pane at the left'),
  OnePaneR: $t('Pane at the right'),
  Pyramid: $t('Pyramid'),
});

function Thumbnail({ layout }: { layout: ELayout }) {
  const { currentLayout, setCurrentLayout } = useLayoutEditor();
  return (
    <button
      type="button"
      className={styles.thumbnail}
      title={getLayoutTitles()[layout]}
      aria-pressed={layout === currentLayout}
      onClick={() => setCurrentLayout(layout)}
    >
      {getZones(layout).map(zone => (
        <span key={zone.slot} style={placeZone(zone, 2)} />
      ))}
    </button>
  );
}

function ElementCell({ element }: { element: ELayoutElement }) {
  const { setNodeRef, attributes, listeners } = useDraggable({ id: element, data: { element } });
  return (
    <button type="button" ref={setNodeRef} className={styles.cell} {...attributes} {...listeners}>
      <ElementLabel element={element} />
    </button>
  );
}

export function SideBar() {
  return (
    <div className={styles.sideBar}>
      <h2>{$t('Layouts')}</h2>
      <div className={styles.thumbnails}>
        {Object.values(ELayout).map(layout => (
          <Thumbnail key={layout} layout={layout} />
        ))}
      </div>
      <h2>{$t('Elements')}</h2>
      <p>{$t('Drag and drop to edit.')}</p>
      <Scrollable className={styles.elements}>
        {Object.values(ELayoutElement).map(element => (
          <ElementCell key={element} element={element} />
        ))}
      </Scrollable>
    </div>
  );
}
