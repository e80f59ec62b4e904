/** What the child window was asked to show. */
export interface DialogOptions {
  componentName: string;
  title?: string;
  isShown: boolean;
  queryParams?: Record<string, unknown>;
  /** Opened over the dialog that is shown now; closing returns to that one. */
  preservePrevWindow?: boolean;
  /** The dialog below comes back. */
  isPreserved?: boolean;
}

export interface Dialog {
  /** Stays the same while the dialog lives, so that its view does too. */
  key: string;
  options: DialogOptions;
}

/** The dialogs after new options, oldest first; only the last one is visible. */
export function updateDialogs(dialogs: Dialog[], options: DialogOptions): Dialog[] {
  if (!options.isShown) return [];
  // A page that was loaded again knows only the dialog that it shows.
  if (options.isPreserved && dialogs.length > 1) return dialogs.slice(0, -1);
  const below = options.preservePrevWindow ? dialogs : [];
  return [...below, { key: `${options.componentName}-${below.length}`, options }];
}

/** A new dialog that takes the place of others: they clean up before it appears. */
export const replacesOthers = (options: DialogOptions) =>
  options.isShown && !options.isPreserved && !options.preservePrevWindow;
