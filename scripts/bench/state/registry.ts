/*
 * Gathers the services that the state bench runs with: three are passed on from the program, and
 * one keeps positions by id.
 */
import { mutation, StatefulService } from 'services/core';

export { InternalApiService } from 'services/api/internal-api';
export { JsonrpcService } from 'services/api/jsonrpc';
export { RealmService } from 'services/realm';

interface Position {
  x: number;
  y: number;
}

/** Stands for a service whose records change quickly. */
export class MovesService extends StatefulService<{
  items: Record<string, Position>;
  count: number;
}> {
  static override initialState = { items: {}, count: 0 };

  @mutation()
  MOVE(id: string, position: Position) {
    this.state.items[id] = position;
    // Counts calls, not records: moving one id twice leaves one item and adds two.
    this.state.count++;
  }
}
