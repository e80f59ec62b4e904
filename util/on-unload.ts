/**
 * Calls back when the page goes away, for what a view releases when it is taken down: then nobody
 * takes it down. Gives the function that cancels this.
 */
export function onUnload(release: () => void): () => void {
  addEventListener('pagehide', release);
  return () => removeEventListener('pagehide', release);
}
