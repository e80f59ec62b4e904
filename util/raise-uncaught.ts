/** So that it is logged and reported as any other fault of the process, while the caller goes on. */
export function raiseUncaught(error: unknown) {
  setTimeout(() => {
    throw error;
  });
}
