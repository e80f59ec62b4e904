const parent = process.ppid;

/** Calls with each signal that is to end a script of npm's, and what it has started. */
export function onEndSignal(handle) {
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => handle(signal));
  // What started it without npm may leave at once, as a terminal does.
  if (!process.env.npm_lifecycle_event) return;
  // npm waits for its script. One that was killed, or lost its terminal, tells nobody.
  const watch = setInterval(() => {
    if (process.ppid === parent) return;
    clearInterval(watch);
    handle('SIGHUP');
  }, 500);
}
