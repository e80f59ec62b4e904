import { findWindow, type WindowIdentity } from 'util/desktop/windows';
import { desktopEntries } from './desktop-entries';
import type { DesktopWindows } from './desktop-windows';
import { isGame } from './games';

/** Which window a source shows. One that was found is kept until it closes, whatever its title becomes. */
export class WindowChoice {
  private chosen: number | null = null;
  /** The user let it go: it would be taken again at once. */
  private dismissed: number | null = null;
  /** Open when the chosen one closed. One of them may have its title, and isn't meant. */
  private readonly others = new Set<number>();
  private isClosed = false;
  private readonly stopListening: () => void;

  constructor(
    private readonly windows: DesktopWindows,
    private readonly wanted: WindowIdentity | 'game',
    private readonly onChosen: (number: number | null) => void,
  ) {
    this.stopListening = windows.listen({
      onChange: () => void this.look(),
      onClosed: number => {
        if (number === this.dismissed) this.dismissed = null;
        this.others.delete(number);
        if (number !== this.chosen) return;
        for (const window of windows.all) this.others.add(window.number);
        this.choose(null);
        void this.look();
      },
    });
    void this.look();
  }

  takeActive() {
    const { active } = this.windows;
    if (active) this.choose(active.number);
  }

  letGo() {
    this.dismissed = this.chosen ?? this.dismissed;
    this.choose(null);
  }

  close() {
    this.isClosed = true;
    this.stopListening();
  }

  private async look() {
    const { windows, wanted } = this;
    if (this.chosen !== null) return;
    if (wanted !== 'game') {
      const later = windows.all.filter(({ number }) => !this.others.has(number));
      return this.choose(findWindow(later, wanted)?.number ?? null);
    }
    const entries = await desktopEntries();
    const { active } = windows;
    if (this.isClosed || this.chosen !== null || !active) return;
    if (active.number !== this.dismissed && isGame(active, entries)) this.choose(active.number);
  }

  private choose(number: number | null) {
    if (number === this.chosen) return;
    this.chosen = number;
    this.onChosen(number);
  }
}
