/*
 * Builds the source text of two scripts for a web page: one makes alert, confirm and eval throw,
 * the other builds an API object from a schema. Each API call leaves through the binding under a
 * random id, and its promise waits in a map until a response brings that id back. Functions among
 * the arguments stay in the page, and markers travel in their place. `pack` and `unpack` are
 * inserted as their own source, so they may use nothing from the scope of their module.
 */
import { type GuestInfo, pack, unpack } from '../client/guest-messages';

/** The page's way to the main process, and the way back. */
export const requestBinding = '__guestApiRequest';
/**
 * The bridge passes it a channel name that must be a key of `listeners`. A document whose origin
 * isn't listed doesn't get it.
 */
export const receiver = '__guestApiReceive';

/**
 * The test for `top` spares frames, which run this text too.
 */
export const restrictionsScript = `if (window === top) {
  const refuse = message => () => { throw new Error(message); };
  window.alert = window.confirm = refuse('Alert and Confirm are disabled in this context');
  window.eval = refuse('Eval is disabled for security');
}`;

/** Builds `quillmarchOBS`. It runs among the page's own scripts, and can do no more than they. */
export const apiScript = ({ schema, origins }: GuestInfo) => `
if (window === top && ${JSON.stringify(origins)}.includes(location.origin)) {
  const pack = ${pack};
  const unpack = ${unpack};
  const send = ${requestBinding};
  const requests = new Map();
  // A page that came without encryption has no randomUUID.
  const newId = () => crypto.getRandomValues(new Uint32Array(4)).join('-');

  const call = (methodPath, given) => new Promise((resolve, reject) => {
    console.log('You called ' + methodPath.join('.'));
    const id = newId();
    const callbacks = new Map();
    const args = given.map(arg => {
      if (typeof arg !== 'function') return arg;
      const marker = { __guestApiCallback: true, id: newId() };
      callbacks.set(marker.id, arg);
      return marker;
    });
    send(pack({ id, methodPath, args }));
    requests.set(id, { resolve, reject, callbacks });
  });

  const listeners = {
    guestApiCallback({ requestId, callbackId, args }) {
      requests.get(requestId)?.callbacks.get(callbackId)?.(...unpack(args));
    },
    guestApiResponse({ id, error, result, file }) {
      const request = requests.get(id);
      if (!request) return;
      const value = file ? new File([unpack(result)], file.name, { type: file.type }) : unpack(result);
      (error ? request.reject : request.resolve)(value);
      if (request.callbacks.size === 0) requests.delete(id);
    },
  };
  Object.defineProperty(window, '${receiver}', {
    configurable: true,
    value: (channel, message) => listeners[channel](message),
  });

  const build = (schema, path) => Object.fromEntries(Object.entries(schema).map(([key, node]) => [
    key,
    node === true ? (...args) => call([...path, key], args) : build(node, [...path, key]),
  ]));
  window.quillmarchOBS = { ...build(${JSON.stringify(schema)}, []), apiReady: Promise.resolve() };
}`;
