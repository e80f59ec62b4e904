import { Service } from './service';

type Method = (...args: unknown[]) => unknown;

const runsHere = new WeakSet<Method>();

/** Sends a blocking request for a member of a service or helper object; set outside the worker. */
let callWorker: ((target: object, method: string, args: unknown[]) => unknown) | null = null;

export function setWorkerCaller(caller: typeof callWorker) {
  callWorker = caller;
}

/** Marks a method that runs in the calling window, also through a proxy. */
export function ExecuteInCurrentWindow() {
  return (_target: object, _method: string, descriptor: PropertyDescriptor) => {
    runsHere.add(descriptor.value as Method);
  };
}

export const executesInCurrentWindow = (method: unknown) => runsHere.has(method as Method);

/** Marks a method that always runs in the worker; other windows wait for its result. */
export function ExecuteInWorkerProcess() {
  return (_target: object, method: string, descriptor: PropertyDescriptor) => {
    const run = descriptor.value as Method;
    descriptor.value = function (this: object, ...args: unknown[]) {
      return callWorker ? callWorker(this, method, args) : run.apply(this, args);
    };
    return descriptor;
  };
}

interface StartDependency {
  /** Starts first. */
  observableServiceName: string;
  observerServiceName: string;
}

export class ObserveList extends Service {
  observations: StartDependency[] = [];

  add(dependency: StartDependency) {
    this.observations.push(dependency);
  }
}

/** In the worker the marked service starts right after the named one, unless something asks for it earlier. */
export function InitAfter(observableServiceName: string) {
  return (observer: abstract new (...args: never[]) => Service) => {
    (ObserveList.instance as ObserveList).add({
      observableServiceName,
      observerServiceName: observer.name,
    });
  };
}
