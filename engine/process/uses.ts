import type { Handle } from 'engine/protocol';
import type { Model } from './model';

/** Nothing shows a hidden source; a shown one is in some preview; an active one is in the program. */
export type Use = 'hidden' | 'shown' | 'active';

/** What is in use. Objects that aren't listed are hidden. Guests see those that are `sent`. */
export function findUses(model: Model, sent: (Handle | null)[]): Map<Handle, Use> {
  const uses = new Map<Handle, Use>();

  function visit(handle: Handle | null, use: Use) {
    if (handle === null || uses.get(handle) === 'active' || uses.get(handle) === use) return;
    const source = model.sources.get(handle);
    if (!source) return;
    uses.set(handle, use);
    if (source.kind === 'transition') {
      visit(source.shown, use);
      if (source.towards) visit(source.towards.source, use);
    } else if (source.kind === 'scene') {
      for (const item of source.items) {
        if (item.visible && model.contexts.has(item.context)) visit(item.source, use);
      }
    }
  }

  for (const handle of model.global.channels) visit(handle, 'active');
  for (const handle of model.global.backstage) visit(handle, 'shown');
  for (const display of model.displays.values()) visit(display.source, 'shown');
  visit(model.cameraSource, 'shown');
  for (const handle of sent) visit(handle, 'shown');
  return uses;
}
