import { useState } from 'react';
import type { Observable } from 'rxjs';
import type { ObsFormField } from 'services/settings/form-fields';
import { useSubscription } from 'views/hooks/timing';

/** A source, a filter or a transition. */
interface RowOwner<Change> {
  read(): ObsFormField[];
  changes: Observable<Change>;
  isOwn(change: Change): boolean;
}

/** The rows of one owner for the life of a view, always as the engine holds them. */
export function useLiveRows<Change>(owner: RowOwner<Change>) {
  const [rows, setRows] = useState(owner.read);
  const reload = () => setRows(owner.read());
  useSubscription(owner.changes, change => {
    if (owner.isOwn(change)) reload();
  });
  return { rows, reload };
}
