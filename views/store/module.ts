import { getResource, getStore, type Service } from 'services/core';
import { markLive, merge } from './merge';
import { injectState, isState, type StateOperations } from './state';

export type ModuleSource<M, Args extends unknown[] = never> =
  (new (...args: Args) => M) | ((...args: Args) => M);

type Intersection<Union> = (Union extends unknown ? (all: Union) => void : never) extends (
  all: infer All,
) => void
  ? All
  : never;

type StatesOf<M> = {
  [Name in keyof M]-?: M[Name] extends Record<keyof StateOperations<object>, unknown>
    ? string extends keyof M[Name]
      ? never
      : M[Name]
    : never;
}[keyof M];

/** A module's own members, and under them those of its states. */
export type Exposed<M> = M & Omit<Intersection<StatesOf<M>>, keyof M>;

interface Hooks {
  init?(): unknown;
  destroy?(): unknown;
}

/** The module whose constructor or `init` is running. */
let building: ModuleInstance<object> | null = null;

function getBuilding(caller: string) {
  if (!building) throw new Error(`${caller} belongs in a view module's constructor or init`);
  return building;
}

const isClass = (source: object) => /^class\b/.test(source.toString());

/** One view module with what it has started. */
export class ModuleInstance<M extends object> {
  readonly exposed: Exposed<M>;
  private module: M & Hooks;
  private starts: (() => () => void)[] = [];
  private stops: (() => void)[] = [];
  private isStarted = false;

  constructor(source: ModuleSource<M>, args: unknown[] = []) {
    this.module = this.build(() =>
      isClass(source) ? Reflect.construct(source, args) : Reflect.apply(source, undefined, args),
    );
    const members = Object.values(Object.getOwnPropertyDescriptors(this.module));
    const states = members.map(member => member.value).filter(isState);
    this.exposed = merge(...states, this.module) as Exposed<M>;
    markLive(this.module);
  }

  /** Runs `start` once the module is whole; what it returns runs at the module's end. */
  whileAlive(start: () => () => void) {
    if (this.isStarted) this.stops.push(start());
    else this.starts.push(start);
  }

  start() {
    this.isStarted = true;
    for (const start of this.starts) this.whileAlive(start);
    this.build(() => this.module.init?.());
  }

  stop() {
    for (const stop of this.stops) stop();
    this.module.destroy?.();
  }

  private build<T>(work: () => T): T {
    const outer = building;
    building = this as ModuleInstance<object>;
    try {
      return work();
    } finally {
      building = outer;
    }
  }
}

/** The same object as `Services` gives. */
export const inject = <T extends Service>(service: abstract new (...args: never[]) => T) =>
  getResource<T>(service.name);

/** A module that starts and ends with the one that makes it. */
export function injectChild<M extends object, Args extends unknown[]>(
  source: ModuleSource<M, Args>,
  ...args: Args
): Exposed<M> {
  const parent = getBuilding('injectChild');
  const child = new ModuleInstance(source, args);
  parent.whileAlive(() => {
    child.start();
    return () => child.stop();
  });
  return child.exposed;
}

/** Calls back when what the selector reads of view state or services gives another value. */
export function injectWatch<T>(selector: () => T, callback: (value: T, last: T) => unknown) {
  getBuilding('injectWatch').whileAlive(() => {
    const watch = getStore().watch(selector, value => {
      const before = last;
      last = value;
      callback(value, before);
    });
    let last = watch.value;
    return watch.stop;
  });
}

export interface Query<Data> {
  readonly isLoading: boolean;
  /** After a failure, what it was before. */
  readonly data: Data;
  readonly error: unknown;
}

type Fetch<Data, Parameter> = (parameter: Parameter) => Promise<Data>;

/** Fetches at the start and whenever the parameter changes. Only the last fetch's answer counts. */
export function injectQuery<Data, Parameter = void>(
  fetch: Fetch<Data, Parameter>,
  getParameter?: () => Parameter,
): Query<Data | undefined>;
export function injectQuery<Data, Parameter = void>(
  initialData: NoInfer<Data>,
  fetch: Fetch<Data, Parameter>,
  getParameter?: () => Parameter,
): Query<Data>;
export function injectQuery(...args: unknown[]): Query<unknown> {
  const [data, fetch, getParameter = () => undefined] = (
    typeof args[0] === 'function' ? [undefined, ...args] : args
  ) as [unknown, Fetch<unknown, unknown>, (() => unknown)?];
  const state = injectState<Query<unknown>>({ isLoading: true, data, error: null });
  let lastFetch = 0;

  async function load(parameter: unknown) {
    const own = ++lastFetch;
    state.update({ isLoading: true, error: null });
    try {
      const data = await fetch(parameter);
      if (own === lastFetch) state.update({ isLoading: false, data });
    } catch (error) {
      console.error('A view could not fetch its data:', error);
      if (own === lastFetch) state.update({ isLoading: false, error });
    }
  }

  injectWatch(getParameter, load);
  getBuilding('injectQuery').whileAlive(() => {
    void load(getParameter());
    return () => lastFetch++;
  });
  return state.getters;
}
