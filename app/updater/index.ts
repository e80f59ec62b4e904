/**
 * The steps that look for a newer program before it starts. Debian's packages bring new versions, so
 * on this system the program starts at once.
 */
export async function runUpdateSteps(start: () => Promise<void>) {
  await start();
}
