/** What the main process pushes to the updater window. */
export interface UpdateState {
  version?: string;
  /** From 0 to 100. */
  percent?: number;
  installing?: boolean;
  error?: boolean;
}

export interface ViewState {
  message: string;
  percentComplete?: number;
  installing: boolean;
  error: boolean;
}

export const startState: ViewState = {
  message: 'Checking for updates',
  installing: false,
  error: false,
};

/** What was set stays set. */
export function applyPush(before: ViewState, pushed: UpdateState): ViewState {
  // React compares states by identity, and `startState` is shared, so neither may be changed in
  // place.
  const state = { ...before };
  if (pushed.version) state.message = `Downloading version ${pushed.version}`;
  // 42.9 becomes 42. A 0 sets nothing, so no progress bar appears yet.
  if (pushed.percent) state.percentComplete = Math.floor(pushed.percent);
  if (pushed.installing) {
    state.installing = true;
    // The version is read from this push, so it has to come along with `installing`.
    state.message = `Installing version ${pushed.version}`;
  }
  // Last, so that an error replaces either message.
  if (pushed.error) {
    state.error = true;
    state.message = 'Something went wrong';
  }
  return state;
}
