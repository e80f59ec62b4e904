export interface Grabbed {
  width: number;
  height: number;
  /** Blue, green, red and a filler, in rows without padding. Valid until the grab after the next. */
  copyTo(target: Uint8Array): void;
}

/** Takes pictures of one screen or window. */
export abstract class Grabber {
  /** Something was drawn since the last grab. */
  hasChanged = true;
  /** It is known when something is drawn. */
  tellsChanges = false;
  private onChange = () => {};

  abstract readonly isThere: boolean;

  /** Null when there is nothing to be seen just now. */
  abstract grab(withCursor: boolean): Promise<Grabbed | null>;

  /** Since the last grab, where that draws nothing. */
  abstract hasCursorMoved(): Promise<boolean>;

  abstract close(): void;

  /** Settled once something was drawn since the last grab, or after that time. */
  async change(longestMs: number) {
    if (this.hasChanged || longestMs < 1) return;
    await new Promise<void>(resolve => {
      const timer = setTimeout(resolve, longestMs);
      this.onChange = () => {
        clearTimeout(timer);
        resolve();
      };
    });
  }

  protected noteChange() {
    this.hasChanged = true;
    this.onChange();
  }
}

export type OpenGrabber = (withCursor: boolean) => Promise<Grabber>;
