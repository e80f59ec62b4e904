/** What it gives tells in how many steps the engine has heard of all changes since the last call. */
export async function countEngineBatches() {
  // Each studio of a test file loads the binding anew.
  const { journal } = await import('engine/binding/journal');
  let count = 0;
  journal.connect(() => count++);
  return () => {
    journal.flush();
    const batches = count;
    count = 0;
    return batches;
  };
}
