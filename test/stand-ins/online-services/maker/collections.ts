/*
 * Stores scene collections per user on top of `AccountStore`, which supplies the ids, the lookups
 * and the 404 for unknown ones. The plain list gives ids and times alone, and the data comes from
 * the two routes that fetch by id. Creating and replacing read the same three fields through
 * `readFields`.
 */
import { demand } from '../replies';
import type { ReceivedRequest } from '../request';
import type { Routes } from '../server';
import { AccountStore } from './account-store';

interface Fields {
  name: string;
  data: string;
  last_updated_at: string;
}

const success = { success: true };

function readFields(request: ReceivedRequest): Fields {
  // The keys are joined with commas and compared as one text, so an extra field or another order
  // fails.
  const fields = request.fields<Fields>('form', 'name', 'data', 'last_updated_at');
  demand(
    String(Object.keys(fields)) === 'name,data,last_updated_at',
    'three fields in their order',
  );
  demand(!Number.isNaN(Date.parse(fields.last_updated_at)), 'a time');
  demand(fields.data.startsWith('{'), 'the text of a collection');
  return fields;
}

/** The copies of scene collections. It compares no times: the last to write wins. */
export class Collections extends AccountStore<Fields> {
  /** Of the collection that a studio has opened last. */
  activeId: number | undefined;

  readonly routes: Routes = this.authorized({
    'GET /api/scene-collection': () => ({
      data: this.all.map(({ id, last_updated_at }) => ({ id, last_updated_at })),
    }),
    'GET /api/scene-collection/get-by-ids': request => {
      // Unknown ids are left out without a refusal, unlike in the route for a single one.
      const ids = request.parameters('ids[]');
      return { scene_collections: this.all.filter(({ id }) => ids.includes(String(id))) };
    },
    'GET /api/scene-collection/:id': (_, id) => ({ scene_collection: this.get(id) }),
    'POST /api/scene-collection': request => ({ id: this.add(readFields(request)).id }),
    'PUT /api/scene-collection/:id': (request, id) => {
      // `get` returns the stored object itself, so this changes the store. The id stays, as the
      // fields hold none.
      Object.assign(this.get(id), readFields(request));
      return success;
    },
    'DELETE /api/scene-collection/:id': (_, id) => {
      this.remove(id);
      return success;
    },
    'POST /api/active/scene-collection/:id': (_, id) => {
      this.activeId = this.get(id).id;
      return success;
    },
  });
}
