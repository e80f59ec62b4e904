import { Subject } from 'rxjs';
import { Inject } from 'services/core';
import { getAddress } from 'services/hosts';
import type { TwitchService } from 'services/platforms/twitch';
import type { UserService } from 'services/user';
import { asText } from 'util/arguments';
import { warnOfFailure } from 'util/requests';
import type { WebSocket } from 'ws';
import type { PlatformAppsService } from '../..';
import { disturbing } from '../app-limits';
import { type ApiCallContext, apiEvent, apiMethod, Module } from '../module';

export interface ApiChatMessage {
  username: string;
  message: string;
}

const nickname = 'tarvo';
/** From the start of a line, or its tags on: a viewer can write what looks like one. */
const chatLine = /^(?:@\S+ )?:(\w+)!\w+@\w+\.tmi\.twitch\.tv PRIVMSG #\w+ :(.*)/s;

/** The welcome, or why there is none. */
const loginAnswer = /^:tmi\.twitch\.tv (001|NOTICE \*)[^:]* :(.*)/m;

/** The user's Twitch chat. All apps share one connection. */
export class TwitchModule extends Module {
  readonly moduleName = 'Twitch';
  readonly permissions = [];
  override readonly requiresHighlyPrivileged = true;

  @Inject() private platformAppsService!: PlatformAppsService;
  @Inject() private twitchService!: TwitchService;
  @Inject() private userService!: UserService;

  @apiEvent() readonly onChat = new Subject<ApiChatMessage>();

  private connection?: WebSocket;
  private login?: Promise<void>;
  /** The ids of the apps that have asked for it. */
  private readonly readers = new Set<string>();

  constructor() {
    super();
    this.platformAppsService.appUnload.subscribe(appId => {
      if (this.readers.delete(appId) && this.readers.size === 0) this.unsubscribeFromChat();
    });
  }

  @apiMethod()
  hasSendChatScope() {
    return this.twitchService.state.hasChatWritePermission;
  }

  @apiMethod()
  async sendChatMessage(_: ApiCallContext, msg: unknown) {
    await this.twitchService.sendChatMessage(asText(msg, 'msg'));
  }

  @apiMethod(disturbing)
  requestNewScopes() {
    this.userService
      .startAuth('twitch', 'external', false, true)
      .catch(failure => warnOfFailure('Twitch was not asked for more permissions', failure));
  }

  @apiMethod()
  async subscribeToChat({ app }: ApiCallContext, wanted?: unknown) {
    const account = this.userService.state.auth?.platforms.twitch;
    if (!account) throw new Error('No Twitch account is linked!');
    const channel = asText(wanted || account.username, 'channel');
    // A line break would begin a command in the user's name.
    if (!/^\w+$/.test(channel)) throw new Error('channel must be one word');

    this.readers.add(app.id);
    const { WebSocket } = await import('ws');
    if (!this.readers.has(app.id)) return;
    if (this.connection?.readyState === WebSocket.OPEN) {
      console.log('Twitch chat is already connected.');
      return this.login;
    }
    this.connection?.close();
    const connection = new WebSocket(getAddress('twitchChat').replace('http', 'ws'));
    this.connection = connection;

    connection.on('open', () => {
      console.log('Connected to Twitch IRC');
      connection.send(`PASS oauth:${account.token}`);
      connection.send(`NICK ${nickname}`);
      connection.send(`JOIN #${channel}`);
    });
    connection.on('message', frame => {
      for (const line of String(frame).split(/\r?\n/)) this.read(line, connection);
    });
    connection.on('error', error => console.log('WebSocket error:', error));
    this.login = new Promise((resolve, reject) => {
      const hearAnswer = (frame: unknown) => {
        const [, answer, text] = loginAnswer.exec(String(frame)) ?? [];
        if (!answer) return;
        connection.off('message', hearAnswer);
        if (answer === '001') return resolve();
        reject(new Error(`Twitch refuses the chat: ${text}`));
        connection.close();
      };
      connection.on('message', hearAnswer);
      connection.on('close', () => {
        console.log('Disconnected from Twitch IRC');
        // Another connection, or nobody's wish for one, has taken its place.
        if (this.connection !== connection) return resolve();
        this.connection = undefined;
        reject(new Error('The connection to the chat of Twitch was closed'));
      });
    });
    return this.login;
  }

  @apiMethod()
  unsubscribeFromChat() {
    this.connection?.close();
    this.connection = undefined;
    this.readers.clear();
  }

  private read(line: string, connection: WebSocket) {
    if (line.startsWith('PING')) return connection.send('PONG :tmi.twitch.tv');
    const [, username, message] = chatLine.exec(line) ?? [];
    if (!username) return;
    console.log(`[${username}]: ${message}`);
    this.onChat.next({ username, message });
  }
}
