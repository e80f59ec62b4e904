import { randomUUID } from 'node:crypto';
import { SessionBus } from './session-bus';

const service = 'org.freedesktop.portal.Desktop';
const path = '/org/freedesktop/portal/desktop';
const interfaceOf = (name: string) => `org.freedesktop.portal.${name}`;

/** Values by name, each written with its signature. */
export type PortalOptions = Record<string, [signature: string, value: unknown]>;

/** The user has said no. */
export class PortalRefusal extends Error {
  constructor() {
    super('The user has refused');
  }
}

/** In paths on the bus nothing else may stand. */
const makeToken = () => `tarvo_${randomUUID().replaceAll('-', '')}`;

type PortalName = 'GlobalShortcuts' | 'Inhibit' | 'ScreenCast';

/** One of the desktop's portals, through which a program asks for what only the user may give. */
export class Portal {
  private readonly interface: string;

  constructor(
    readonly bus: SessionBus,
    name: PortalName,
  ) {
    this.interface = interfaceOf(name);
  }

  /** Rejects where the desktop lacks this portal. */
  async property(name: string): Promise<unknown> {
    const place = { path, interface: 'org.freedesktop.DBus.Properties', member: 'Get' };
    const [value] = await this.bus.call(service, place, 'ss', this.interface, name);
    return value;
  }

  /** What it grants lasts as long as the connection. `signature` and `body` are those before the options. */
  call(member: string, signature: string, body: unknown[], options: PortalOptions = {}) {
    const place = { path, interface: this.interface, member };
    return this.bus.call(service, place, `${signature}a{sv}`, ...body, options);
  }

  /** As `call`, but waits for the user where there is a question, for as long as the portal is there. */
  async request(
    member: string,
    signature: string,
    body: unknown[],
    options: PortalOptions = {},
  ): Promise<Record<string, unknown>> {
    const token = makeToken();
    const handle = `${path}/request/${this.sender}/${token}`;
    const place = { path: handle, interface: interfaceOf('Request'), member: 'Response' };
    const stops: (() => void)[] = [];
    try {
      return await new Promise((resolve, reject) => {
        this.bus.closed.then(() => reject(new Error('The session bus is gone')));
        const onResponse = ([code, results]: unknown[]) => {
          if (code === 0) resolve(results as Record<string, unknown>);
          else reject(code === 1 ? new PortalRefusal() : new Error(`${member} has failed`));
        };
        const ask = async () => {
          // Before the call, since the answer can come at once.
          stops.push(await this.bus.listen(service, place, onResponse));
          const onLost = () => reject(new Error("The desktop's portal has ended"));
          stops.push(await this.bus.onOwnerLost(service, onLost));
          await this.call(member, signature, body, { ...options, handle_token: ['s', token] });
        };
        ask().catch(reject);
      });
    } finally {
      for (const stop of stops) stop();
    }
  }

  /** What the user gives lasts as long as its session. */
  async openSession(onClosed: (by: SessionEnd) => void): Promise<PortalSession> {
    const options: PortalOptions = { session_handle_token: ['s', makeToken()] };
    const { session_handle } = await this.request('CreateSession', '', [], options);
    const handle = String(session_handle);
    const place = { path: handle, interface: interfaceOf('Session') };
    await this.bus.listen(service, { ...place, member: 'Closed' }, () => onClosed('user'));
    await this.bus.onOwnerLost(service, () => onClosed('crash'));
    void this.bus.closed.then(() => onClosed('crash'));
    return {
      handle,
      close: () =>
        this.bus.call(service, { ...place, member: 'Close' }).then(
          () => {},
          () => {},
        ),
    };
  }

  listen(member: string, onSignal: (body: unknown[]) => void) {
    return this.bus.listen(service, { path, interface: this.interface, member }, onSignal);
  }

  private get sender() {
    return this.bus.name.slice(1).replaceAll('.', '_');
  }
}

/** The desktop offers it. */
export async function hasPortal(name: PortalName): Promise<boolean> {
  try {
    const bus = await SessionBus.open();
    const version = await new Portal(bus, name).property('version').finally(() => bus.close());
    return Number(version) > 0;
  } catch {
    return false;
  }
}

/** Who has ended it. With a crash goes what the user may still want. */
export type SessionEnd = 'user' | 'crash';

export interface PortalSession {
  handle: string;
  /** Settled once the desktop knows. */
  close(): Promise<void>;
}

/**
 * Newer desktops give hotkeys only to programs that they know by name, which must be that of an
 * installed `.desktop` file. It is told once for each connection, before anything else.
 */
export async function introduce(bus: SessionBus, name: string) {
  const place = { path, interface: 'org.freedesktop.host.portal.Registry', member: 'Register' };
  // Older ones lack the call.
  await bus.call(service, place, 'sa{sv}', name, {}).catch(() => {});
}
