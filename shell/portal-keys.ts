import { introduce, Portal, type PortalSession } from 'util/desktop/portal';
import { SessionBus } from 'util/desktop/session-bus';
import type { KeyRequest } from './client/key-hook';
import { installDesktopEntry } from './desktop-entry';
import type { GlobalKeys, GlobalKeysOptions } from './global-keys';
import { readTriggers } from './key-triggers';

/** As the desktop sends and gives them back. */
type Shortcut = [combination: string, about: { trigger_description?: string }];

const namesOf = (keys: KeyRequest[]) =>
  keys
    .map(([combination]) => combination)
    .sort()
    .join();

/**
 * Hears the keys that the desktop gives to the studio. They are asked for all at once, which can put a
 * question to the user, and the user may choose other keys there: each is known by the combination that
 * the studio would like.
 */
export class PortalKeys implements GlobalKeys {
  private readonly held = new Set<string>();
  private wanted: KeyRequest[] = [];
  /** Those that the desktop was last asked for, whatever it has answered. */
  private asked = '';
  private isAsking = false;
  private session: PortalSession | null = null;
  private bus: SessionBus | null = null;
  private given: Record<string, string> = {};

  constructor(private readonly options: GlobalKeysOptions) {}

  /** The desktop keeps a key from all programs, so one that is bound to nothing is told too. */
  setBound() {}

  settle(keys: KeyRequest[], isAgain: boolean) {
    this.wanted = keys;
    if (isAgain) this.asked = '';
    // The user may still be answering the question before.
    if (!this.isAsking) void this.askForWanted();
  }

  async stop() {
    this.wanted = [];
    await this.leave();
  }

  private async askForWanted() {
    const { onDesktopKeys, log } = this.options;
    this.isAsking = true;
    while (namesOf(this.wanted) !== this.asked) {
      const keys = this.wanted;
      this.asked = namesOf(keys);
      onDesktopKeys({ answer: 'asked', keys: {} });
      await this.leave();
      try {
        if (keys.length > 0) await this.ask(keys);
        else onDesktopKeys({ answer: 'given', keys: {} });
      } catch (error) {
        log(`The desktop has given no hotkeys: ${error}`);
        await this.leave();
        onDesktopKeys({ answer: 'refused', keys: {} });
      }
    }
    this.isAsking = false;
  }

  private async ask(keys: KeyRequest[]) {
    const toTrigger = await readTriggers(process.env.DISPLAY, this.options.log);
    const bus = await SessionBus.open();
    this.bus = bus;
    await installDesktopEntry().then(
      name => introduce(bus, name),
      error => this.options.log(`The desktop can't know the studio by name: ${error}`),
    );
    const portal = new Portal(bus, 'GlobalShortcuts');
    const session = await portal.openSession(() => this.onEnded(bus));
    this.session = session;
    const listen = (member: string, onSignal: (value: unknown) => void) =>
      portal.listen(member, ([handle, value]) => {
        if (handle === session.handle) onSignal(value);
      });
    await Promise.all([
      listen('Activated', combination => this.onDown(String(combination))),
      listen('Deactivated', combination => this.onUp(String(combination))),
      listen('ShortcutsChanged', shortcuts => this.onGiven(shortcuts)),
    ]);
    const wishes = keys.map(([combination, description]) => {
      const trigger = toTrigger(combination);
      const wish = trigger && { preferred_trigger: ['s', trigger] };
      return [combination, { description: ['s', description], ...wish }];
    });
    this.given = Object.fromEntries(keys.map(([combination]) => [combination, '']));
    const request = [session.handle, wishes, ''];
    const { shortcuts } = await portal.request('BindShortcuts', 'oa(sa{sv})s', request);
    this.onGiven(shortcuts);
  }

  private onGiven(shortcuts: unknown) {
    for (const [combination, { trigger_description = '' }] of shortcuts as Shortcut[])
      this.given[combination] = trigger_description;
    this.options.onDesktopKeys({ answer: 'given', keys: { ...this.given } });
  }

  private onDown(combination: string) {
    if (this.held.has(combination)) return;
    this.held.add(combination);
    this.options.onKey(combination, 'registerKeydown');
  }

  private onUp(combination: string) {
    if (this.held.delete(combination)) this.options.onKey(combination, 'registerKeyup');
  }

  /** By the user at the desktop, or with the desktop's own programs. */
  private onEnded(bus: SessionBus) {
    if (this.bus !== bus) return;
    void this.leave();
    this.options.onDesktopKeys({ answer: 'refused', keys: {} });
  }

  private async leave() {
    const { session, bus } = this;
    this.session = null;
    this.bus = null;
    this.held.clear();
    // Before the next one asks for the same keys.
    await session?.close();
    bus?.close();
  }
}
