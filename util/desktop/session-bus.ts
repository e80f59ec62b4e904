import { once } from 'node:events';
import { connect, type Socket } from 'node:net';
import { startPatience } from '../patience';
import { settlesWithin } from '../time';
import { type BusMessage, MessageType, readMessages, writeMessage } from './bus-messages';

/** Where a method or a signal is. */
export interface BusPlace {
  path: string;
  interface: string;
  member: string;
}

interface Waiting {
  resolve(body: unknown[]): void;
  reject(error: Error): void;
}

const busName = 'org.freedesktop.DBus';
const busPlace = { path: '/org/freedesktop/DBus', interface: busName };
/** For a program that must be started first. What waits for the user is answered at once, and told later. */
const patienceMs = 25_000;
/** The bus itself takes milliseconds, unless it is just starting with the session. */
const greetingMs = 3000;

function addressOf({ DBUS_SESSION_BUS_ADDRESS, XDG_RUNTIME_DIR }: NodeJS.ProcessEnv) {
  const usual = XDG_RUNTIME_DIR ? `unix:path=${XDG_RUNTIME_DIR}/bus` : '';
  const address = DBUS_SESSION_BUS_ADDRESS ?? usual;
  const [, kind, path] = /unix:(path|abstract)=([^,;]+)/.exec(address) ?? [];
  return path && (kind === 'abstract' ? '\0' : '') + decodeURIComponent(path);
}

/** A connection to the user's own bus. What was asked for on it often holds for as long as it does. */
export class SessionBus {
  /** By which others know this connection. */
  name = '';
  /** Settled once the connection has ended, whoever ended it. */
  readonly closed: Promise<void>;
  private lastSerial = 0;
  private received: Buffer = Buffer.alloc(0);
  private readonly waiting = new Map<number, Waiting>();
  private readonly listeners = new Set<(message: BusMessage) => void>();

  protected constructor(private readonly socket: Socket) {
    this.closed = new Promise(resolve => {
      socket.once('close', () => {
        for (const { reject } of this.waiting.values())
          reject(new Error('The session bus is gone'));
        this.waiting.clear();
        resolve();
      });
    });
  }

  /** Rejects where there is none. */
  static async open(environment = process.env): Promise<SessionBus> {
    const path = addressOf(environment);
    if (!path) throw new Error('There is no session bus');
    const socket = connect(path);
    const giveUp = () => socket.destroy(new Error("The session bus doesn't answer"));
    return this.greet(socket).finally(startPatience(patienceMs, giveUp).end);
  }

  private static async greet(socket: Socket): Promise<SessionBus> {
    await once(socket, 'connect');
    const bus = new this(socket);
    socket.on('error', () => {});
    const user = Buffer.from(String(process.getuid?.())).toString('hex');
    socket.write(`\0AUTH EXTERNAL ${user}\r\n`);
    const [answer] = await Promise.race([once(socket, 'data'), bus.closed.then(() => ['nothing'])]);
    if (!String(answer).startsWith('OK')) {
      socket.destroy();
      throw new Error(`The session bus refuses: ${String(answer).trim()}`);
    }
    socket.on('data', data => bus.receive(data));
    socket.write('BEGIN\r\n');
    const [name] = await bus.call(busName, { ...busPlace, member: 'Hello' });
    bus.name = String(name);
    return bus;
  }

  /** Gives the values of the answer. Rejects also when there is none for long. */
  call(destination: string, place: BusPlace, signature = '', ...body: unknown[]) {
    return new Promise<unknown[]>((resolve, reject) => {
      if (this.socket.destroyed) throw new Error('The session bus is gone');
      const serial = this.send({ type: MessageType.call, ...place, destination, signature, body });
      this.waiting.set(serial, { resolve, reject });
      const giveUp = () => {
        if (this.waiting.delete(serial)) reject(new Error(`${destination} doesn't answer`));
      };
      startPatience(patienceMs, giveUp);
    });
  }

  /** Settled once the bus sends those signals. Returns what ends it. */
  async listen(
    sender: string,
    place: Partial<BusPlace>,
    onSignal: (body: unknown[], message: BusMessage) => void,
  ): Promise<() => void> {
    const wanted = Object.entries(place);
    const listener = (message: BusMessage) => {
      if (wanted.every(([key, value]) => message[key as keyof BusPlace] === value))
        onSignal(message.body, message);
    };
    const rule = [['type', 'signal'], ['sender', sender], ...wanted]
      .map(([key, value]) => `${key}='${value}'`)
      .join(',');
    this.listeners.add(listener);
    await this.call(busName, { ...busPlace, member: 'AddMatch' }, 's', rule);
    return () => {
      this.listeners.delete(listener);
      this.call(busName, { ...busPlace, member: 'RemoveMatch' }, 's', rule).catch(() => {});
    };
  }

  /** The program that has that name ends, or gives it away. */
  onOwnerLost(name: string, onLost: () => void) {
    const place = { ...busPlace, member: 'NameOwnerChanged' };
    return this.listen(busName, place, ([changed, before]) => {
      if (changed === name && before) onLost();
    });
  }

  close() {
    this.socket.destroy();
  }

  protected send(message: Omit<BusMessage, 'serial'>): number {
    const serial = ++this.lastSerial;
    this.socket.write(writeMessage({ serial, ...message }));
    return serial;
  }

  /** Of others, who are told that there is nothing here to call. */
  protected answer({ sender: destination, serial: replyTo, interface: name, member }: BusMessage) {
    this.send({
      ...{ type: MessageType.error, destination, replyTo, signature: 's' },
      error: `${busName}.Error.UnknownMethod`,
      body: [`There is no ${name}.${member}`],
    });
  }

  private receive(data: Buffer) {
    try {
      const { messages, rest } = readMessages(Buffer.concat([this.received, data]));
      this.received = rest;
      for (const message of messages) this.handle(message);
    } catch (error) {
      console.error(`The session bus can't be understood: ${error}`);
      this.close();
    }
  }

  private handle(message: BusMessage) {
    const { type, replyTo = 0, error, body } = message;
    const waiting = this.waiting.get(replyTo);
    if (waiting) this.waiting.delete(replyTo);
    if (type === MessageType.reply) waiting?.resolve(body);
    else if (type === MessageType.error) waiting?.reject(new Error(`${error}: ${body[0]}`));
    else if (type === MessageType.signal)
      for (const listener of [...this.listeners]) listener(message);
    else if (type === MessageType.call) this.answer(message);
  }
}

/** There is one that takes connections and then says nothing. Most programs wait for it for ever. */
export async function hasSilentBus(environment = process.env): Promise<boolean> {
  const greeting = SessionBus.open(environment).then(
    bus => bus.close(),
    () => {},
  );
  return !(await settlesWithin(greetingMs, greeting));
}
