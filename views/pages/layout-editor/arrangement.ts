import type { ELayoutElement, LayoutSlot } from 'services/layout/layout-data';
import type { SlottedElements } from 'services/layout/tabs';

export const findOccupant = (arrangement: SlottedElements, slot: LayoutSlot) =>
  (Object.keys(arrangement) as ELayoutElement[]).find(name => arrangement[name]?.slot === slot);

/**
 * The arrangement with the element in that slot, or in none. Who stood there gets the element's old
 * place. An address stays with its element.
 */
export function placeElement(
  arrangement: SlottedElements,
  element: ELayoutElement,
  slot: LayoutSlot | null,
): SlottedElements {
  const occupant = slot && findOccupant(arrangement, slot);
  const oldSlot = arrangement[element]?.slot ?? null;
  return {
    ...arrangement,
    ...(occupant && { [occupant]: { ...arrangement[occupant], slot: oldSlot } }),
    [element]: { ...arrangement[element], slot },
  };
}
