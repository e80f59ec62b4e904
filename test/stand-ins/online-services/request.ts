import type { IncomingHttpHeaders, IncomingMessage } from 'node:http';
import { demand } from './replies';

const contentTypes = {
  json: 'application/json',
  form: 'application/x-www-form-urlencoded',
  multipart: 'multipart/form-data',
};

/** A request that has arrived whole. Its methods take a part of it, and demand that it is there. */
export class ReceivedRequest {
  /** Method and path, as "GET /configs/game_capture_list.json". */
  readonly call: string;
  readonly query: Record<string, string>;
  readonly headers: IncomingHttpHeaders;
  /** Of the server that it reached. */
  readonly origin: string;
  /** JSON and forms are parsed, anything else stays bytes. */
  body: unknown;
  private readonly searchParams: URLSearchParams;

  private constructor(
    message: IncomingMessage,
    readonly bytes: Buffer,
  ) {
    this.origin = `http://127.0.0.1:${message.socket.localPort}`;
    const { pathname, searchParams } = new URL(this.origin + message.url);
    this.call = `${message.method} ${pathname}`;
    this.query = Object.fromEntries(searchParams);
    this.searchParams = searchParams;
    this.headers = message.headers;
  }

  static async read(message: IncomingMessage): Promise<ReceivedRequest> {
    const request = new ReceivedRequest(message, Buffer.concat(await message.toArray()));
    request.body = await request.parseBody().catch(() => request.bytes);
    return request;
  }

  parameter(name: string): string {
    demand(this.query[name], `the parameter ${name}`);
    return this.query[name];
  }

  /** Of one that can stand several times. */
  parameters(name: string): string[] {
    this.parameter(name);
    return this.searchParams.getAll(name);
  }

  /** Nothing without the header. */
  token(scheme = 'Bearer'): string | undefined {
    const { authorization } = this.headers;
    if (authorization === undefined) return undefined;
    demand(authorization.startsWith(`${scheme} `), `an authorization of the kind ${scheme}`);
    return authorization.slice(scheme.length + 1);
  }

  /** The body, with at least these members. A dot in a name leads into a member. */
  fields<Body = Record<string, string>>(type: keyof typeof contentTypes, ...names: string[]): Body {
    demand(this.hasType(type) && this.body !== this.bytes, `a body of ${contentTypes[type]}`);
    for (const name of names) {
      const value = name.split('.').reduce((record, key) => Object(record)[key], this.body);
      // A form makes a text of whatever it is given.
      demand(value !== undefined && value !== null && value !== 'undefined', `the field ${name}`);
    }
    return this.body as Body;
  }

  /** For a form in which a name stands several times. */
  readForm(): Promise<FormData> {
    const headers = { 'content-type': this.headers['content-type']! };
    return new Response(new Uint8Array(this.bytes), { headers }).formData();
  }

  private hasType(type: keyof typeof contentTypes) {
    return this.headers['content-type']?.startsWith(contentTypes[type]);
  }

  private async parseBody(): Promise<unknown> {
    if (this.hasType('json')) return JSON.parse(this.bytes.toString());
    if (!this.hasType('form') && !this.hasType('multipart')) return this.bytes;
    return Object.fromEntries(await this.readForm());
  }
}
