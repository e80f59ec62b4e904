/*
 * Speaks to one browser over a UDP socket on this machine. `receive` sorts datagrams by their
 * first byte: connection checks set `peer`, the handshake sets `sessions`, and after that media is
 * decrypted and handed to an `IncomingTrack`. The outgoing tracks attached to it, often those of
 * other transports, come back through `sendMedia` and `sendReport` of their own transport, which
 * encrypts for its browser. Until both `peer` and `sessions` are set, outgoing media is dropped.
 */
import { randomUUID } from 'node:crypto';
import { createSocket, type RemoteInfo, type Socket } from 'node:dgram';
import { once } from 'node:events';
import * as rtc from 'werift';
import {
  codecs,
  IncomingTrack,
  type Kind,
  layerExtension,
  type MediaPacket,
  midExtension,
  OutgoingTrack,
  type SenderReport,
  type Wire,
} from './tracks';

export interface RtpParameters {
  mid: string;
  headerExtensions: { uri: string; id: number }[];
}

const Control = { senderReport: 200, feedback: 206 };
/**
 * In a feedback packet these stand in the field that elsewhere counts reports.
 */
const Feedback = { pictureLoss: 1, bandwidth: 15 };
/** AES in counter mode with SHA-1. */
const srtpProfile = 1;
/** 125,000 times 2^6 bits a second are free. Told nothing, a sender stays with its smallest layer. */
const bandwidth = Buffer.from([...Buffer.from('REMB'), 1, (6 << 2) | 1, 0xe8, 0x48, 0, 0, 0, 1]);

type Certificate = Awaited<ReturnType<typeof rtc.RTCDtlsTransport.SetupCertificate>>;

/** The server's end of one connection: real ICE, DTLS and SRTP on this machine. It decodes nothing. */
export class Transport implements Wire {
  readonly id = randomUUID();
  /**
   * ICE allows no hyphens in a password; 32 hexadecimal digits remain, more than the 22 characters
   * it asks for.
   */
  private readonly password = randomUUID().replaceAll('-', '');
  private readonly incoming: { track: IncomingTrack; parameters: RtpParameters }[] = [];
  /**
   * Filled by `findLayer`, because later packets may carry nothing but their SSRC.
   */
  private readonly layersBySsrc = new Map<number, { track: IncomingTrack; layer: number }>();
  private readonly outgoing: OutgoingTrack[] = [];
  /**
   * Runs from the start and would keep the process alive if `close` did not clear it.
   */
  private readonly timer = setInterval(() => this.tellBandwidth(), 200);
  private peer: RemoteInfo | null = null;
  private sessions?: { media: rtc.SrtpSession; control: rtc.SrtcpSession };
  /**
   * Joins the DTLS server to the shared socket. `onData` does nothing until the server puts its
   * own listener there, so `receive` has to look it up on this object each time.
   */
  private readonly handshake = {
    send: async (data: Buffer) => this.send(data),
    onData: (_data: Buffer) => {},
    close: async () => {},
  };

  private constructor(
    private readonly socket: Socket,
    private readonly certificate: Certificate,
    private readonly onMedia: () => void,
  ) {
    const dtls = new rtc.DtlsServer({
      cert: certificate.certPem,
      key: certificate.privateKey,
      signatureHash: certificate.signatureHash,
      transport: this.handshake as never,
      srtpProfiles: [srtpProfile],
      extendedMasterSecret: true,
      certificateRequest: true,
    });
    dtls.onConnect.subscribe(() => {
      // 16 bytes of key and 14 of salt are what this SRTP profile takes. The local ones encrypt
      // what is sent, the remote ones decrypt what arrives.
      const { localKey, localSalt, remoteKey, remoteSalt } = dtls.extractSessionKeys(16, 14);
      const keys = {
        localMasterKey: localKey,
        localMasterSalt: localSalt,
        remoteMasterKey: remoteKey,
        remoteMasterSalt: remoteSalt,
      };
      const config = { keys, profile: srtpProfile } as const;
      this.sessions = { media: new rtc.SrtpSession(config), control: new rtc.SrtcpSession(config) };
    });
    socket.on('message', (data, from) => this.receive(data, from));
  }

  /** `onMedia` hears of every packet with picture or sound. */
  static async open(onMedia: () => void) {
    // Port 0 lets the system pick a free one. The large buffer holds bursts of packets while the
    // process is busy.
    const socket = createSocket({ type: 'udp4', recvBufferSize: 4e6 }).bind(0, '127.0.0.1');
    // Without this wait the socket would have no address for `parameters` to report.
    await once(socket, 'listening');
    return new Transport(socket, await rtc.RTCDtlsTransport.SetupCertificate(), onMedia);
  }

  get parameters() {
    const { address, port } = this.socket.address();
    return {
      id: this.id,
      iceParameters: { usernameFragment: 'server', password: this.password, iceLite: true },
      iceCandidates: [
        { foundation: 'udp', priority: 1, address, port, protocol: 'udp', type: 'host' },
      ],
      dtlsParameters: { role: 'server', fingerprints: this.certificate.getFingerprints() },
    };
  }

  produce(kind: Kind, parameters: RtpParameters) {
    const track = new IncomingTrack(kind);
    // Newest first: `findLayer` takes the first match, so a new track wins over an older one with
    // the same `mid`.
    this.incoming.unshift({ track, parameters });
    return track;
  }

  /** Tracks of one `group` are played in step. */
  consume(source: IncomingTrack, group: string, isPaused: boolean) {
    // The `mid` is the number of tracks so far: 0, 1 and so on. Tracks are not removed from the
    // list, so none comes twice.
    const track = new OutgoingTrack(source, String(this.outgoing.length), isPaused, this);
    this.outgoing.push(track);
    const rtpParameters = {
      mid: track.mid,
      codecs: [codecs[source.kind]],
      headerExtensions: [midExtension],
      encodings: [{ ssrc: track.ssrc }],
      rtcp: { cname: group, reducedSize: true },
    };
    return { track, rtpParameters };
  }

  findOutgoing(id: string) {
    return this.outgoing.find(track => track.id === id);
  }

  sendMedia({ ssrc, mid, source }: OutgoingTrack, { payload, ...numbers }: MediaPacket) {
    // Sent with each packet, so that the browser can assign the SSRC to its track whichever packet
    // arrives first.
    const extensions = [{ id: midExtension.id, payload: Buffer.from(mid) }];
    const { payloadType } = codecs[source.kind];
    const header = new rtc.RtpHeader({
      ...numbers,
      ssrc,
      payloadType,
      extension: true,
      extensions,
    });
    if (this.sessions) this.send(this.sessions.media.encrypt(payload, header));
  }

  sendReport({ ssrc }: OutgoingTrack, { ntpTime, timestamp }: SenderReport) {
    // SSRC, clock time and timestamp fill 16 bytes; the last 8, the counts of packets and bytes,
    // stay 0.
    const body = Buffer.alloc(24);
    body.writeUInt32BE(ssrc, 0);
    body.writeBigUInt64BE(ntpTime, 4);
    body.writeUInt32BE(timestamp, 12);
    this.sendControl(Control.senderReport, 0, body);
  }

  close() {
    clearInterval(this.timer);
    // The sources may belong to other transports that go on receiving, and would still offer
    // packets to these tracks.
    for (const track of this.outgoing) track.close();
    // Before the socket is closed, so that a late `send` does nothing instead of throwing.
    this.peer = null;
    this.socket.close();
  }

  private receive(data: Buffer, from: RemoteInfo) {
    // STUN begins with 0 to 3, DTLS with 20 to 63, RTP and RTCP with 128 or more. Encrypted
    // packets that come before the keys exist are dropped.
    if (data[0] < 4) this.answerCheck(data, from);
    else if (data[0] < 64) this.handshake.onData(data);
    else if (!this.sessions) return;
    else if (rtc.isRtcp(data)) this.takeControl(this.sessions.control.decrypt(data));
    else this.takeMedia(rtc.RtpPacket.deSerialize(this.sessions.media.decrypt(data)));
  }

  /** It makes no checks of its own, so it needs no password of the other side. */
  private answerCheck(data: Buffer, from: RemoteInfo) {
    const key = Buffer.from(this.password);
    const check = rtc.parseMessage(data, key);
    if (check?.messageClass !== rtc.classes.REQUEST) return;
    const reply = new rtc.Message(rtc.methods.BINDING, rtc.classes.RESPONSE, check.transactionId);
    reply.setAttribute('XOR-MAPPED-ADDRESS', [from.address, from.port]);
    // Sent directly and not through `send`, because the answer must go to the address that asked,
    // which need not be the chosen peer.
    this.socket.send(
      reply.addMessageIntegrity(key).addFingerprint().bytes,
      from.port,
      from.address,
    );
    // The browser may try from several addresses.
    if (!this.peer || check.getAttributeValue('USE-CANDIDATE') !== undefined) this.peer = from;
  }

  private takeMedia({ header, payload }: rtc.RtpPacket) {
    this.onMedia();
    // The search is made only for an SSRC not seen before. If it finds no track, the packet is
    // dropped.
    const found = this.layersBySsrc.get(header.ssrc) ?? this.findLayer(header);
    const { sequenceNumber, timestamp, marker } = header;
    found?.track.take(found.layer, { sequenceNumber, timestamp, marker, payload });
  }

  /** Only the first packets of a layer say where they belong. */
  private findLayer({ ssrc, extensions }: rtc.RtpHeader) {
    for (const { track, parameters } of this.incoming) {
      const read = ({ uri }: { uri: string }) => {
        // Extension ids are the sender's own choice and can differ from track to track, so they
        // are looked up by URI.
        const id = parameters.headerExtensions.find(extension => extension.uri === uri)?.id;
        return extensions.find(extension => extension.id === id)?.payload.toString();
      };
      if (read(midExtension) !== parameters.mid) continue;
      // A layer called `r2` gives 2. Sound, or a picture in one size, has no such extension and
      // becomes layer 0.
      const layer = Number(read(layerExtension)?.slice(1) ?? 0);
      // Bound to this SSRC, so that only the wanted size is asked for a new key frame.
      const askForKeyFrame = () => this.sendFeedback(Feedback.pictureLoss, ssrc);
      track.layers[layer] = { askForKeyFrame, lastSeen: 0 };
      this.layersBySsrc.set(ssrc, { track, layer });
      return { track, layer };
    }
  }

  private takeControl(packets: Buffer) {
    // Several packets may come in one datagram. Their length is given in words of 4 bytes, less
    // one: 6 means 28 bytes to the next.
    for (let at = 0; at + 8 <= packets.length; at += 4 * (packets.readUInt16BE(at + 2) + 1)) {
      const [count, type] = [packets[at] & 31, packets[at + 1]];
      if (type === Control.senderReport) {
        const found = this.layersBySsrc.get(packets.readUInt32BE(at + 4));
        const ntpTime = packets.readBigUInt64BE(at + 8);
        found?.track.takeReport(found.layer, { ntpTime, timestamp: packets.readUInt32BE(at + 16) });
      } else if (type === Control.feedback && count === Feedback.pictureLoss) {
        // The SSRC at 8 is that of a track sent from here. The request travels on through it to
        // the source, which may sit on another transport.
        this.outgoing.find(({ ssrc }) => ssrc === packets.readUInt32BE(at + 8))?.askForKeyFrame();
      }
    }
  }

  private tellBandwidth() {
    // A transport that only sends to its browser has no incoming tracks and stays quiet.
    if (this.incoming.length > 0) this.sendFeedback(Feedback.bandwidth, 0, bandwidth);
  }

  private sendFeedback(kind: number, ssrc: number, rest = Buffer.alloc(0)) {
    const sources = Buffer.alloc(8);
    // The server calls itself SSRC 1. The second SSRC is the medium concerned, or 0 for the
    // bandwidth, which concerns no single one.
    sources.writeUInt32BE(1, 0);
    sources.writeUInt32BE(ssrc, 4);
    this.sendControl(Control.feedback, kind, Buffer.concat([sources, rest]));
  }

  private sendControl(type: number, count: number, body: Buffer) {
    // 0x80 is version 2. The body must be a multiple of 4 bytes, and below 1024, as just the low
    // byte of the length is filled: 24 bytes give 6.
    const packet = Buffer.concat([Buffer.of(0x80 | count, type, 0, body.length / 4), body]);
    if (this.sessions) this.send(this.sessions.control.encrypt(packet));
  }

  private send(data: Buffer) {
    if (this.peer) this.socket.send(data, this.peer.port, this.peer.address);
  }
}
