import VirtualList, { type ListRef } from '@rc-component/virtual-list';
import cx from 'classnames';
import { memo, useLayoutEffect, useRef } from 'react';
import { $t } from 'services/i18n';
import { useMeasure } from 'views/hooks/use-measure';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { EventCell } from './EventCell';
import styles from './RecentEvents.module.css';

/** Of a row with one line. */
const rowHeight = 32;

const keyOf = (uuid: string) => uuid;

const Row = memo(({ uuid }: { uuid: string }) => {
  const event = useStoreState(() => Services.RecentEventsService.views.getEvent(uuid));
  return event && <EventCell event={event} />;
});

/** Only the rows in sight exist. The list watches the ids, and each row its own event. */
export default function EventList() {
  const uuids = useStoreState(() =>
    Services.RecentEventsService.state.recentEvents.map(({ uuid }) => uuid),
  );
  const frame = useRef<HTMLDivElement>(null);
  const height = useMeasure(frame, (_, height) => height);
  const list = useRef<ListRef>(null);
  const lastNewest = useRef(uuids[0]);

  // New events don't push away what the user has scrolled to.
  useLayoutEffect(() => {
    const added = uuids.indexOf(lastNewest.current);
    lastNewest.current = uuids[0];
    const top = list.current?.getScrollInfo().y;
    if (top && added > 0) list.current?.scrollTo(top + added * rowHeight);
  }, [uuids]);

  return (
    <div ref={frame} className={styles.list} role="feed" aria-label={$t('Recent Events')}>
      {!!height && (
        <VirtualList
          ref={list}
          data={uuids}
          itemKey={keyOf}
          itemHeight={rowHeight}
          height={height}
          showScrollBar="optional"
        >
          {(uuid, index) => (
            <article
              className={cx(index % 2 === 1 && styles.even)}
              aria-posinset={index + 1}
              aria-setsize={uuids.length}
            >
              <Row uuid={uuid} />
            </article>
          )}
        </VirtualList>
      )}
    </div>
  );
}
