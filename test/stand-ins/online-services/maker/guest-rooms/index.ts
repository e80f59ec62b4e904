/*
 * Runs a room in which studios and guests exchange streams. A client fetches the socket's address
 * and a token over HTTP, authenticates on the socket and so becomes one of the `members`; from
 * then on its `webrtc` events are carried out by a `PeerRequests` of its own. That object calls
 * back `open` and `close`, which keep the shared `streams` and tell the members of changes. Media
 * does not pass through the sockets but through transports, which the room opens on demand and
 * closes in `stop`.
 */
import { randomUUID } from 'node:crypto';
import { createServer } from 'node:http';
import { Server, type Socket } from 'socket.io';
import { type Account, identities } from '../../account';
import { plainPages } from '../../pages';
import { demand, Mistake, Refusal } from '../../replies';
import type { ReceivedRequest } from '../../request';
import { listen, type Routes } from '../../server';
import { PeerRequests, type Room, type Stream } from './peer';
import { IncomingTrack, rtpCapabilities } from './tracks';
import type { Transport } from './transport';

interface RoomRequest {
  type: string;
  data: Record<string, unknown>;
}

const api = '/api/v5/tarvo/streamrooms';
const members = 'members';
/**
 * A request's type is the name of the method that handles it, so a method added to `PeerRequests`
 * is a new request. The constructor sits on the prototype too and has to be left out.
 */
const isRequest = (type: string) => type !== 'constructor' && type in PeerRequests.prototype;

/** The account's room for guests: its API, its signalling, and a media server that forwards. */
export class GuestRooms implements Room {
  hash: string;
  maxGuests = 4;
  readonly streams = new Map<string, Stream>();
  /** All that studios have asked of the media server, and have told the room. */
  readonly requests: RoomRequest[] = [];
  readonly messages: RoomRequest[] = [];
  /** With picture or sound, from anybody. Those of a peer who has left are counted too. */
  packets = 0;
  /** Requests that get no answer at all, or none before the promise is settled. */
  ignores: (request: RoomRequest) => boolean | Promise<void> = () => false;

  private readonly web = createServer();
  private readonly server = new Server(this.web, { transports: ['websocket'], serveClient: false });
  /**
   * Promises rather than transports, so that `stop` also waits for those that are still opening
   * and closes them.
   */
  private readonly transports: Promise<Transport>[] = [];
  private host = '';

  /**
   * The host is known only once the web server listens, which a constructor cannot wait for; hence
   * `start`.
   */
  private constructor(
    private readonly account: Account,
    private readonly noteMistake: (mistake: string) => void,
  ) {
    this.hash = account.tokens.issue('invite');
    this.server.on('connection', socket => this.welcome(socket));
  }

  static async start(account: Account, noteMistake: (mistake: string) => void) {
    const rooms = new GuestRooms(account, mistake => noteMistake(`Guest room: ${mistake}`));
    rooms.host = (await listen(rooms.web)).host;
    return rooms;
  }

  get routes(): Routes {
    const { account } = this;
    // Each answer carries a new token of the kind `room`, the one that `authenticate` checks.
    const socketConfig = () => ({
      url: `http://${this.host}`,
      token: account.tokens.issue('room'),
      host: { name: identities.twitch.username, maxGuests: this.maxGuests },
    });
    // Nobody listens there: on this machine the direct way always works.
    const turnConfig = () => ({
      urls: ['turn:127.0.0.1:1025'],
      username: 'guest',
      credential: account.tokens.issue('turn'),
      expires_at: Date.now() + 3_600_000,
    });
    // Guests identify themselves by the hash in the path alone. It is compared at the time of the
    // request, so an old invitation stops working as soon as the hash is regenerated.
    const forGuests = (answer: () => object) => (request: ReceivedRequest, hash: string) => {
      demand(request.token() === undefined, 'no token for the room of another host');
      if (hash !== this.hash) throw new Refusal(404, 'There is no such room');
      return answer();
    };
    return {
      ...account.guard({
        [`GET ${api}/current`]: () => ({ hash: this.hash, room: `room-${account.userId}` }),
        [`GET ${api}/io/config`]: socketConfig,
        [`GET ${api}/turn/config`]: turnConfig,
        // This changes the invitation only: whoever is connected already stays in the room.
        [`POST ${api}/regenerate`]: () => {
          this.hash = account.tokens.issue('invite');
          return { hash: this.hash };
        },
      }),
      [`GET ${api}/io/config/:hash`]: forGuests(socketConfig),
      [`GET ${api}/turn/config/:hash`]: forGuests(turnConfig),
      ...plainPages({ '/j/:hash': 'Join a stream', '/pairview': 'Pairview' }),
    };
  }

  /** Of those who are authenticated. */
  get socketIds() {
    // The adapter has no such room until the first member joins, and then the list is empty.
    return [...(this.server.sockets.adapter.rooms.get(members) ?? [])];
  }

  /** A guest whose tracks stay empty. */
  addGuest(name: string, more: Partial<Stream> = {}): Stream {
    const kinds =
      more.type === 'screenshare' ? (['video'] as const) : (['audio', 'video'] as const);
    const tracks = kinds.map(kind => new IncomingTrack(kind));
    // No real socket has such an id. Kicking this guest therefore closes the stream but finds
    // nobody to disconnect.
    const ids = { socketId: `socket of ${name}`, streamId: randomUUID() };
    // `more` comes last and can replace anything, ids and tracks included, but `trackCount` still
    // counts the default tracks unless it is given too.
    const stream = { ...ids, type: 'stream', name, tracks, trackCount: tracks.length, ...more };
    this.open(stream);
    return stream;
  }

  open(stream: Stream) {
    this.streams.set(stream.streamId, stream);
    // The sender gets this as well, and can tell its own stream by the `socketId`.
    this.server.to(members).emit('webrtc', announce(stream));
  }

  close(streamId: string) {
    const stream = this.streams.get(streamId);
    // Closing twice is harmless: a stream can be closed by request or by a kick, and its socket
    // may disconnect afterwards.
    if (!stream) return;
    this.streams.delete(streamId);
    // Without copies, packets that still arrive for the track are passed on to nobody.
    for (const { copies } of stream.tracks) copies.clear();
    const event = { type: 'consumerDestroyed', data: { streamId } };
    this.server.to(members).except(stream.socketId).emit('webrtc', event);
  }

  kick(streamId: string) {
    // Looked up first, because `close` forgets the stream. Only the loss of a `stream` throws the
    // guest out; after the kick of a `screenshare` the guest stays connected.
    const stream = this.streams.get(streamId);
    this.close(streamId);
    if (stream?.type === 'stream')
      this.server.sockets.sockets.get(stream.socketId)?.disconnect(true);
  }

  /** Its library takes long to load, and few tests have guests. */
  openTransport() {
    const opened = import('./transport').then(({ Transport }) =>
      Transport.open(() => this.packets++),
    );
    this.transports.push(opened);
    return opened;
  }

  /** On purpose, so that nobody comes back by themselves; or as a failing network does. */
  disconnectAll(by: 'server' | 'network') {
    for (const socket of this.server.sockets.sockets.values()) {
      if (by === 'server') socket.disconnect(true);
      else socket.conn.close();
    }
  }

  async stop() {
    await this.server.close();
    for (const transport of await Promise.all(this.transports)) transport.close();
  }

  private welcome(socket: Socket) {
    const peer = new PeerRequests(socket, this);
    const handlers: Record<string, (payload: never) => unknown> = {
      authenticate: ({ token, username }: Record<string, string>) => {
        this.account.tokens.check(token, 'room');
        demand(username, 'a username');
        // Put off until the acknowledgement has gone out, so that the client has the capabilities
        // before it hears of the first stream. Membership, which `webrtc` demands, starts here
        // too.
        setImmediate(() => {
          void socket.join(members);
          for (const stream of this.streams.values()) socket.emit('webrtc', announce(stream));
        });
        return { rtpCapabilities };
      },
      webrtc: async (request: RoomRequest) => {
        demand(socket.rooms.has(members), 'an authentication first');
        demand(isRequest(request.type), `a known request, not "${request.type}"`);
        // Noted before `ignores` is asked, so that ignored requests are on record as well.
        this.requests.push(request);
        // A promise that never settles keeps the acknowledgement from being sent. If `ignores`
        // gives a promise instead of true, the request waits for it and is then carried out as
        // usual.
        if ((await this.ignores(request)) === true) return new Promise(() => {});
        return peer[request.type as keyof PeerRequests](request.data as never);
      },
      message: ({ target, type, data }: RoomRequest & { target: string }) => {
        demand(target === '*', 'a message to everybody');
        this.messages.push({ type, data });
        if (type === 'kick') this.kick(String(data.streamId));
        // Goes to the other members, not back to the sender.
        socket.to(members).emit('message', { type, data });
      },
    };
    socket.onAny(
      async (name: string, payload: unknown, acknowledge?: (answer: unknown) => void) => {
        try {
          // With `in` instead of `hasOwn`, inherited names such as `toString` would count as
          // events.
          demand(Object.hasOwn(handlers, name), 'a known event');
          const answer = await handlers[name](payload as never);
          acknowledge?.(answer ?? {});
        } catch (error) {
          // An ordinary refusal is just an answer to the client. A `Mistake`, or an error that
          // nobody foresaw, is reported to the owner of the room as well.
          if (error instanceof Mistake || !(error instanceof Refusal)) {
            this.noteMistake(`${name}: ${error}`);
          }
          acknowledge?.({ error: (error as Error).message });
        }
      },
    );
    socket.on('disconnect', () => {
      // `close` deletes from the map during this loop, which a Map allows: the remaining entries
      // are still visited.
      for (const { socketId, streamId } of this.streams.values()) {
        if (socketId === socket.id) this.close(streamId);
      }
    });
  }
}

function announce({ socketId, streamId, type, name, tracks }: Stream) {
  // Tracks of sound and picture give `audioId` and `videoId`; a screenshare has just the latter.
  // Receivers send these back as `producerId`.
  const ids = Object.fromEntries(tracks.map(({ kind, id }) => [`${kind}Id`, id]));
  return { type: 'producerCreated', data: { socketId, streamId, type, name, ...ids } };
}
