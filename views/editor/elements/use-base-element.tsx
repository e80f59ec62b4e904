import { type ComponentType, type ReactNode, type RefObject, useRef } from 'react';
import { $t } from 'services/i18n';
import type { Minimum } from 'services/layout/minimums';
import { useMeasure } from 'views/hooks/use-measure';
import styles from './BaseElement.module.css';

/** What a layout places in a slot. */
export type ElementView = ComponentType & { mins: Minimum };

/** A minimum counts the padding of the element's cell. */
export const tolerance = 26;

/** Stands in an element's place, and says why. */
export function ElementNotice({ children }: { children: ReactNode }) {
  return (
    <div className={styles.notice}>
      <span>{children}</span>
    </div>
  );
}

const BelowMinWarning = () => (
  <ElementNotice>{$t('This element is too small to be displayed')}</ElementNotice>
);

/** Gives a notice for the element while its container is clearly smaller than it needs. */
export function useBaseElement(
  element: ReactNode,
  mins: Minimum,
  container: RefObject<HTMLElement | null>,
) {
  const isBelowMin = useMeasure(
    container,
    // The layout gives its parts their heights a moment after it has drawn them.
    (width, height) =>
      width > 0 && height > 0 && (width + tolerance < mins.x || height + tolerance < mins.y),
  );
  return { renderElement: () => (isBelowMin ? <BelowMinWarning /> : element) };
}

/** Makes an element of a view. It gets a column of its cell's size. */
export function createElementView(
  Content: ComponentType,
  mins: Minimum = { x: 0, y: 0 },
): ElementView {
  function Element() {
    const container = useRef<HTMLDivElement>(null);
    const { renderElement } = useBaseElement(<Content />, mins, container);
    return (
      <div ref={container} className={styles.element}>
        {renderElement()}
      </div>
    );
  }
  return Object.assign(Element, { mins });
}
