import { useState } from 'react';
import type { Observable } from 'rxjs';
import type { ObsFormField } from 'services/settings/form-fields';
import { useSubscription } from 'views/hooks/timing';

/** A source, a filter or a transition. */
interface RowOwner<Change> {
  exists(): boolean;
  read(): ObsFormField[];
  changes: Observable<Change>;
  isOwn(change: Change): boolean;
}

/** The rows of one owner for the life of a view, always as the engine holds them. */
export function useLiveRows<Change>(owner: RowOwner<Change>) {
  function read() {
    try {
      return owner.exists() ? owner.read() : [];
    } catch (error) {
      // The worker was ahead of this page, as in a series of undos.
      if (!owner.exists()) return [];
      throw error;
    }
  }
  const [rows, setRows] = useState(read);
  const reload = () => setRows(read());
  useSubscription(owner.changes, change => {
    if (owner.isOwn(change)) reload();
  });
  return { rows, reload };
}
