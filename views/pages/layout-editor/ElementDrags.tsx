import {
  type Active,
  type Collision,
  type CollisionDetection,
  DndContext,
  DragOverlay,
  type KeyboardCoordinateGetter,
  KeyboardSensor,
  type Modifier,
  PointerSensor,
  type PointerSensorProps,
  pointerWithin,
  rectIntersection,
  useDndContext,
  useSensor,
  useSensors,
} from '@dnd-kit/core';
import { getEventCoordinates } from '@dnd-kit/utilities';
import cx from 'classnames';
import type { ReactNode } from 'react';
import { flushSync } from 'react-dom';
import { type ELayoutElement, type LayoutSlot, layoutSlots } from 'services/layout/layout-data';
import { Services } from 'views/services';
import styles from './LayoutEditor.module.css';
import { useLayoutEditor } from './use-layout-editor';

const cellSize = { width: 168, height: 40 };

const elementOf = (dragged: Active) => dragged.data.current?.element as ELayoutElement;

/** The library's `over` says the same, but one drawing later. */
const slotOf = (collisions: Collision[] | null) => collisions?.[0]?.id as LayoutSlot | undefined;

/** A drop goes by what was drawn last, so each move is drawn before the button can come up. */
class PromptPointerSensor extends PointerSensor {
  constructor(props: PointerSensorProps) {
    super({
      ...props,
      onStart: place => flushSync(() => props.onStart(place)),
      onMove: place => flushSync(() => props.onMove(place)),
    });
  }
}

/** Keys move no pointer. */
const findZone: CollisionDetection = drag =>
  drag.pointerCoordinates ? pointerWithin(drag) : rectIntersection(drag);

/** The arrow keys lead from zone to zone, and after the last one out of the layout. */
const stepThroughZones: KeyboardCoordinateGetter = (event, { context }) => {
  const step = { ArrowRight: 1, ArrowDown: 1, ArrowLeft: -1, ArrowUp: -1 }[event.code];
  if (!step) return undefined;
  const stops = [...layoutSlots.filter(slot => context.droppableRects.has(slot)), undefined];
  const index = stops.indexOf(slotOf(context.collisions));
  const slot = stops.at((index + step) % stops.length);
  const zone = slot && context.droppableRects.get(slot);
  if (!zone) return { x: 0, y: 0 };
  return { x: zone.left + (zone.width - cellSize.width) / 2, y: zone.top + zone.height / 4 };
};

/** A zone is much larger than the cell that stands for it, and may be taken anywhere. */
const underPointer: Modifier = ({ activatorEvent, draggingNodeRect: cell, transform }) => {
  const grip = activatorEvent && getEventCoordinates(activatorEvent);
  if (!grip || !cell) return transform;
  return {
    ...transform,
    x: transform.x + grip.x - cell.left - cell.width / 2,
    y: transform.y + grip.y - cell.top - cell.height / 2,
  };
};

export function ElementLabel({ element }: { element: ELayoutElement }) {
  return (
    <>
      <i className="fas fa-grip-vertical" aria-hidden />
      {Services.LayoutService.views.elementTitle(element)}
    </>
  );
}

function DraggedCell() {
  const { active } = useDndContext();
  return (
    <DragOverlay dropAnimation={null} modifiers={[underPointer]} style={cellSize}>
      {active && (
        <div className={cx(styles.cell, styles.dragged)}>
          <ElementLabel element={elementOf(active)} />
        </div>
      )}
    </DragOverlay>
  );
}

/** An element that is dropped on a zone takes it; dropped anywhere else, it leaves the layout. */
export function ElementDrags({ children }: { children: ReactNode }) {
  const { handleElementDrag } = useLayoutEditor();
  const sensors = useSensors(
    // A mere click on an element of the list would take it out.
    useSensor(PromptPointerSensor, { activationConstraint: { distance: 4 } }),
    useSensor(KeyboardSensor, { coordinateGetter: stepThroughZones, scrollBehavior: 'instant' }),
  );
  return (
    <DndContext
      sensors={sensors}
      collisionDetection={findZone}
      autoScroll={false}
      onDragEnd={({ active, collisions }) =>
        handleElementDrag(elementOf(active), slotOf(collisions) ?? null)
      }
    >
      {children}
      <DraggedCell />
    </DndContext>
  );
}
