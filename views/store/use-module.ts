import { useLayoutEffect } from 'react';
import { useOnCreate } from './hooks';
import { merge } from './merge';
import { type Exposed, ModuleInstance, type ModuleSource } from './module';
import { useReads } from './use-reads';

/** A module class can say that it stays until the window ends, whichever views come and go. */
interface LastingSource {
  outlastsViews?: boolean;
}

type UsedModule<Members> = Members & {
  /** Adds members of the calling view's own, with their `init` and `destroy`. It is a hook. */
  extend<More extends object>(
    create: (module: Members) => More,
  ): UsedModule<Exposed<More> & Omit<Members, keyof More>>;
};

/**
 * A rendering that has not appeared by then was dropped, and its module ends. React draws some of them
 * piece by piece, which takes it seconds on a busy machine.
 */
const mountPatience = 10_000;

/** The window's modules, the youngest last. */
const living: LivingModule[] = [];

/** A module for as long as a view holds it. */
class LivingModule {
  private holders = 0;

  constructor(
    readonly instance: ModuleInstance<object>,
    /** What it is found by: its source and its name. */
    readonly keys: unknown[] = [],
    readonly isShared = false,
    private readonly outlastsViews = false,
  ) {
    living.push(this);
    setTimeout(this.endUnlessHeld, mountPatience);
    instance.start();
  }

  hold() {
    this.holders++;
    return () => {
      this.holders--;
      // A view that replaces the last holder takes hold within the same commit.
      queueMicrotask(this.endUnlessHeld);
    };
  }

  private endUnlessHeld = () => {
    if (this.outlastsViews || this.holders > 0 || !living.includes(this)) return;
    living.splice(living.indexOf(this), 1);
    this.instance.stop();
  };
}

function findOrCreate(
  source: ModuleSource<object> | string,
  args?: unknown[] | true,
  name?: string,
) {
  const found = args ? undefined : living.findLast(module => module.keys.includes(source));
  if (found) return { module: found, holds: found.isShared };
  if (typeof source === 'string') throw new Error(`No view has created the module "${source}"`);
  const instance = new ModuleInstance(source, args === true ? [] : args);
  const { outlastsViews } = source as LastingSource;
  return { module: new LivingModule(instance, [source, name], !args, outlastsViews), holds: true };
}

function useExtension(members: object, create: (module: object) => object) {
  const extension = useOnCreate(() => new LivingModule(new ModuleInstance(create, [members])));
  useLayoutEffect(() => extension.hold(), [extension]);
  return useMembers(useOnCreate(() => merge(members, extension.instance.exposed) as object));
}

function useMembers(members: object): object {
  return useReads(useOnCreate(() => merge(members, { extend: useExtension.bind(null, members) })));
}

/**
 * A view module, whose reads render the view again when they change. With arguments (`true` for
 * none) the view creates one, which the views beneath it find by its class or its name. Without, it
 * gets the window's youngest, or a shared one that lives while any view uses it.
 */
export function useModule<M extends object, Args extends unknown[]>(
  source: ModuleSource<M, Args>,
  args?: Args | true,
  name?: string,
): UsedModule<Exposed<M>>;
export function useModule<M extends object>(name: string): UsedModule<Exposed<M>>;
export function useModule(
  source: ModuleSource<object> | string,
  args?: unknown[] | true,
  name?: string,
) {
  const { module, holds } = useOnCreate(() => findOrCreate(source, args, name));
  useLayoutEffect(() => (holds ? module.hold() : undefined), [module, holds]);
  return useMembers(module.instance.exposed);
}
