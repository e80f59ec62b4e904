import { randomUUID } from 'node:crypto';
import { startSessionBus } from 'test/helpers/session-bus';
import { type BusMessage, MessageType } from 'util/desktop/bus-messages';
import { SessionBus } from 'util/desktop/session-bus';

const busName = 'org.freedesktop.DBus';
const portalName = 'org.freedesktop.portal';
const path = '/org/freedesktop/portal/desktop';

/** What a method of the portal gives: the signature of its values, and the values. */
type Answer = [signature: string, ...values: unknown[]];
type Method = (body: unknown[], sender: string, path: string) => Answer;

class ServingBus extends SessionBus {
  readonly methods = new Map<string, Method>();
  /** By interface and name. */
  readonly properties = new Map<string, Answer>();
  /** It takes all calls and answers none. */
  hangs = false;

  emit(at: string, interfaceName: string, member: string, [signature, ...body]: Answer) {
    const place = { path: at, interface: `${portalName}.${interfaceName}`, member };
    this.send({ type: MessageType.signal, ...place, signature, body });
  }

  protected override answer(message: BusMessage) {
    if (this.hangs) return;
    const { sender = '', serial: replyTo, path: at = '', interface: name, member, body } = message;
    const property = member === 'Get' && this.properties.get(body.join('.'));
    const method = property
      ? (): Answer => ['v', property]
      : this.methods.get(`${name?.replace(`${portalName}.`, '')}.${member}`);
    if (!method) return super.answer(message);
    const [signature, ...values] = method(body, sender, at);
    this.send({ type: MessageType.reply, destination: sender, replyTo, signature, body: values });
  }
}

/** Plays the desktop's portals on a session bus of its own, and the user who answers them. */
export class PlayedPortal {
  /** What the user says to the next questions. */
  answer: 'yes' | 'no' | 'nothing' = 'yes';
  /** The requests so far, as "ScreenCast.Start". */
  readonly requests: string[] = [];
  /** What programs have held off. */
  readonly inhibitions: number[] = [];
  /** What the user chooses to be shown. */
  screen = 0;
  /** Gives a screen's node of PipeWire, which may be another one at each start. */
  nodeOf = (screen: number) => screen;
  /** How often the user was asked what to show. */
  questions = 0;
  /** By session. */
  readonly casts = new Map<string, { screen: number; withCursor: boolean }>();
  private readonly sessions = new Set<string>();
  /** Each brings a choice back once. */
  private readonly tokens = new Map<string, number>();
  private bus!: ServingBus;

  private constructor(private readonly daemon: Awaited<ReturnType<typeof startSessionBus>>) {}

  static async start(): Promise<PlayedPortal> {
    const portal = new PlayedPortal(await startSessionBus());
    await portal.enter();
    return portal;
  }

  /** To be added to the environment of what shall use it. */
  get environment() {
    return { DBUS_SESSION_BUS_ADDRESS: this.daemon.address };
  }

  get openSessions(): string[] {
    return [...this.sessions];
  }

  /** As when the user ends it at the desktop. */
  endSession(handle: string) {
    this.sessions.delete(handle);
    this.bus.emit(handle, 'Session', 'Closed', ['a{sv}', {}]);
  }

  /** A hotkey goes down or up. */
  key(id: string, member: 'Activated' | 'Deactivated') {
    for (const session of this.sessions)
      this.bus.emit(path, 'GlobalShortcuts', member, ['osta{sv}', session, id, Date.now(), {}]);
  }

  /** Its program starts, at first or after `leave`. */
  async enter() {
    this.bus = (await ServingBus.open(this.environment)) as ServingBus;
    this.serve();
    const place = { path: '/org/freedesktop/DBus', interface: busName, member: 'RequestName' };
    await this.bus.call(busName, place, 'su', `${portalName}.Desktop`, 0);
  }

  /** Its program ends, and the bus stays. */
  leave() {
    this.sessions.clear();
    this.casts.clear();
    this.bus.close();
  }

  hang() {
    this.bus.hangs = true;
  }

  /** The bus goes, with all that is on it. */
  async stop() {
    this.bus.close();
    await this.daemon.stop();
  }

  private serve() {
    const { methods, properties } = this.bus;
    properties.set(`${portalName}.GlobalShortcuts.version`, ['u', 1]);
    const createSession = (options: Record<string, unknown>, sender: string) => {
      const handle = `${path}/session/${sender}/${options.session_handle_token}`;
      this.sessions.add(handle);
      return { session_handle: ['s', handle] };
    };
    this.serveRequest('GlobalShortcuts.CreateSession', ([options], sender) =>
      createSession(options as Record<string, unknown>, sender),
    );
    const bind = ([, shortcuts]: unknown[]) => {
      const list = shortcuts as [string, Record<string, unknown>][];
      const bound = list.map(([id, { description, preferred_trigger }]) => [
        id,
        { description: ['s', description], trigger_description: ['s', preferred_trigger ?? ''] },
      ]);
      return { shortcuts: ['a(sa{sv})', bound] };
    };
    this.serveRequest('GlobalShortcuts.BindShortcuts', bind, () => true);
    methods.set('Session.Close', (_body, _sender, handle) => {
      this.sessions.delete(handle);
      this.casts.delete(handle);
      return [''];
    });
    methods.set('Inhibit.Inhibit', ([, what], caller) => {
      this.inhibitions.push(Number(what));
      return ['o', `${path}/request/${caller.slice(1).replaceAll('.', '_')}/inhibition`];
    });
    this.serveScreenCast(createSession);
  }

  private serveScreenCast(
    createSession: (options: Record<string, unknown>, sender: string) => Record<string, unknown>,
  ) {
    const numbers = { version: 4, AvailableCursorModes: 7, AvailableSourceTypes: 3 };
    for (const [name, value] of Object.entries(numbers))
      this.bus.properties.set(`${portalName}.ScreenCast.${name}`, ['u', value]);
    this.serveRequest('ScreenCast.CreateSession', ([options], sender) =>
      createSession(options as Record<string, unknown>, sender),
    );
    this.serveRequest('ScreenCast.SelectSources', ([session, options]) => {
      const { restore_token, cursor_mode } = options as Record<string, unknown>;
      const screen = this.tokens.get(String(restore_token)) ?? 0;
      this.tokens.delete(String(restore_token));
      this.casts.set(String(session), { screen, withCursor: cursor_mode === 2 });
      return {};
    });
    const start = ([session]: unknown[]) => {
      const cast = this.casts.get(String(session))!;
      cast.screen ||= this.screen;
      const token = randomUUID();
      this.tokens.set(token, cast.screen);
      const streams = [[this.nodeOf(cast.screen), {}]];
      return { streams: ['a(ua{sv})', streams], restore_token: ['s', token] };
    };
    this.serveRequest('ScreenCast.Start', start, ([session]) => {
      const asks = !this.casts.get(String(session))?.screen;
      if (asks) this.questions++;
      return asks;
    });
  }

  /** Its answer comes as a signal. */
  private serveRequest(
    name: string,
    makeResults: (body: unknown[], sender: string) => Record<string, unknown>,
    asksUser = (_body: unknown[]) => false,
  ) {
    this.bus.methods.set(name, (body, caller) => {
      const sender = caller.slice(1).replaceAll('.', '_');
      const { handle_token } = body.at(-1) as Record<string, unknown>;
      const handle = `${path}/request/${sender}/${handle_token}`;
      this.requests.push(name);
      const answer = asksUser(body) ? this.answer : 'yes';
      const response = answer === 'yes' ? [0, makeResults(body, sender)] : [1, {}];
      // Before the answer to the call, as a quick desktop does it.
      if (answer !== 'nothing')
        this.bus.emit(handle, 'Request', 'Response', ['ua{sv}', ...response]);
      return ['o', handle];
    });
  }
}
