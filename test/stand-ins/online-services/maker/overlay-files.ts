import { Refusal, Reply } from '../replies';
import type { Routes } from '../server';

/** The archives of the overlay library, which anybody may fetch. */
export class OverlayFiles {
  origin = '';
  private readonly archives: Buffer[] = [];

  readonly routes: Routes = {
    'GET /overlay-files/:number': (_, number) => {
      const archive = this.archives[Number(number)];
      if (!archive) throw new Refusal(404, 'There is no such overlay');
      return new Reply(200, { 'content-type': 'application/zip' }, archive);
    },
  };

  /** Answers its address. */
  publish(archive: Buffer): string {
    return `${this.origin}/overlay-files/${this.archives.push(archive) - 1}`;
  }
}
