import type { Handle } from '../protocol';

let lastHandle = 0;

/** By handle, as the engine process names them: also those whose name has gone to another. */
export const livingObjects = new Map<Handle, EngineObject>();

/**
 * Lives while its creator holds it or anything else does: a channel, a scene item, a transition, a
 * display, the backstage, or the input that a filter is attached to.
 */
export abstract class EngineObject {
  readonly handle: Handle = ++lastHandle;
  private holds = 1;
  private heldByCreator = true;

  constructor(readonly name: string) {
    livingObjects.set(this.handle, this);
  }

  /** Ends the creator's hold. The name is free at once. */
  release() {
    if (!this.heldByCreator) return;
    this.heldByCreator = false;
    this.forgetName();
    this.letGo();
  }

  hold() {
    this.holds++;
  }

  letGo() {
    this.holds--;
    if (this.holds > 0) return;
    livingObjects.delete(this.handle);
    this.dispose();
  }

  protected forgetName() {}

  /** Nothing holds it any more: lets go of what it holds itself. */
  protected abstract dispose(): void;
}

/** Swaps what one place holds, so that an object that stays isn't given up in between. */
export function exchangeHold(before: EngineObject | null, after: EngineObject | null) {
  after?.hold();
  before?.letGo();
}

/** Finds objects by the studio's own ids. */
export class NameTable<T extends EngineObject> {
  private readonly objects = new Map<string, T>();

  /** The new object takes the name; one that still has it counts as released. */
  add(object: T) {
    this.objects.get(object.name)?.release();
    this.objects.set(object.name, object);
  }

  find(name: string): T | null {
    return this.objects.get(name) ?? null;
  }

  delete(object: T) {
    if (this.objects.get(object.name) === object) this.objects.delete(object.name);
  }

  values(): Iterable<T> {
    return this.objects.values();
  }
}
