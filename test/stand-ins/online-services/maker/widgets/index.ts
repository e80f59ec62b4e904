/*
 * Keeps the settings and goals of the widgets in memory and serves them to studios through the API
 * and to the widget pages. A saved change takes one path: it is stored, sent as an event to the
 * studios, and then told to the open pages of that kind over their web sockets. Pages connect to a
 * server of their own, whose address is written into the page when it is served. So start has to
 * finish before a page is asked for, and origin should be set before first settings are read,
 * since they are made from it.
 */
import { createServer } from 'node:http';
import { type WebSocket, WebSocketServer } from 'ws';
import type { Account } from '../../account';
import { picture } from '../../pages';
import { demand } from '../../replies';
import type { ReceivedRequest } from '../../request';
import { listen, type Routes } from '../../server';
import type { EventSocket } from '../events';
import {
  alertTemplates,
  extras,
  firstSettings,
  goal as goalSettings,
  type Settings,
} from './first-settings';
import { kinds } from './kinds';
import { alertSound, widgetPage } from './page';

const api = '/api/v5/tarvo/widget';
/**
 * The answer to a call of the API whose handler returns nothing, such as pinning or saving.
 */
const done = { success: true };
const defaultCode = { html: '<div id="widget"></div>', css: '#widget { color: white }', js: '' };

/** The settings of the user's widgets, and their pages. Kinds go by their path in the API. */
export class Widgets {
  /** Of the maker's server. */
  origin = '';
  /** The kinds of the alerts that were fired. */
  readonly alerts: string[] = [];
  bannedMedia = [{ media: 'video-1', media_title: 'Ten hours of drums', action_by: 'Ann' }];
  /**
   * The fields of the latest pin request. While it is null, the API serves an empty object.
   */
  pin: Settings | null = null;

  /**
   * Holds only kinds that were changed; the others are served their first settings.
   */
  private readonly settings = new Map<string, Settings>();
  /**
   * A kind without an entry has no goal, which is served as null.
   */
  private readonly goals = new Map<string, Settings>();
  /** With the kind that each shows. */
  private readonly pages = new Map<WebSocket, string>();
  /**
   * Only for the web sockets of the pages; the pages themselves come from the routes below.
   */
  private readonly web = createServer();
  /**
   * Set by start, not by the constructor.
   */
  private listener!: Awaited<ReturnType<typeof listen>>;

  /**
   * Private because listening takes an await, which a constructor cannot do: start is the way to
   * get a usable instance.
   */
  private constructor(
    private readonly account: Account,
    private readonly events: EventSocket,
  ) {
    new WebSocketServer({ server: this.web }).on('connection', (page, { url = '' }) => {
      const path = url.slice(1);
      this.pages.set(page, path);
      // An error event without a listener would be thrown and end the process. Terminating leads
      // to the close event, which removes the page from the map.
      page.on('close', () => this.pages.delete(page)).on('error', () => page.terminate());
      // Sent at once, so that a change made after the page was served, but before it connected,
      // still reaches it.
      page.send(JSON.stringify({ state: this.stateOf(path) }));
    });
  }

  static async start(account: Account, events: EventSocket) {
    const widgets = new Widgets(account, events);
    widgets.listener = await listen(widgets.web);
    return widgets;
  }

  stop() {
    // An open web socket would keep its server from closing, so the sockets end first.
    for (const page of this.pages.keys()) page.terminate();
    return this.listener.stop();
  }

  /** As they are served. */
  settingsOf(path: string): Settings {
    // Saved settings win over the first ones of the kind; a path that has neither gets the
    // settings that the goals share. The first settings are made at each call, so they follow a
    // later change of origin.
    return this.settings.get(path) ?? firstSettings(this.origin)[path] ?? goalSettings;
  }

  goalOf(path: string): Settings | null {
    return this.goals.get(path) ?? null;
  }

  /** How many pages of that kind are open and listening. */
  pagesOf(path: string) {
    return [...this.pages.values()].filter(shown => shown === path).length;
  }

  /** As the dashboard does: studios and pages hear of it. */
  change(path: string, patch: Settings) {
    // The patch is merged one level deep, so a nested object in it replaces the old one whole.
    // Studios receive the complete settings, not only the patch.
    const message = { ...this.settingsOf(path), ...patch };
    this.settings.set(path, message);
    this.events.send({ type: `${kinds[path].event}SettingsUpdate`, message });
    // Comes after the settings are stored, because stateOf reads them from there.
    this.tellPages(path, { state: this.stateOf(path) });
  }

  /** Another alert profile, which differs in these settings. */
  switchProfile(path: string, patch: Settings) {
    // Stored as in change, but the event carries no settings: a studio learns the new ones only by
    // asking for them.
    this.settings.set(path, { ...this.settingsOf(path), ...patch });
    this.events.send({ type: 'alertProfileChanged' });
  }

  fire(kind: string) {
    demand(kind in alertTemplates, 'a kind of alert');
    this.alerts.push(kind);
    // Goes to the alert box pages whatever the kind is. The page picks the settings that start
    // with the kind and puts the name and the amount into their message template.
    this.tellPages('alertbox', { alert: { kind, name: 'Robin', amount: 25 } });
  }

  get routes(): Routes {
    // These calls are wrapped further down with a check for an "api" token; the pictures and the
    // sound are not.
    const calls: Routes = {
      'GET /api/v5/widgets/static/config/:name': (_, name) => {
        // The name is compared with humanType, so the alert box is "alert_box" here and "alertbox"
        // in the other calls.
        demand(
          Object.values(kinds).some(({ humanType }) => humanType === name),
          'a kind of widget',
        );
        return { data: { custom_code: defaultCode } };
      },
      'POST /api/v5/widgets/desktop/test/:kind': (_, kind) => this.fire(kind),
      'GET /api/v5/widgets/desktop/chat-box': () => ({
        data: { settings: { global: this.settingsOf('chatbox') } },
      }),
      'PUT /api/v5/widgets/desktop/chat-box': request =>
        this.save('chatbox', request.fields<{ global: Settings }>('json', 'global').global),
      [`POST ${api}/chat-highlight/pin`]: request => {
        this.pin = request.fields('json', 'messageToPin.tags.id', 'highlightDuration');
      },
      [`POST ${api}/chat-highlight/clear-pin`]: () => {
        this.pin = null;
      },
      [`GET ${api}/chat-highlight/get-existing-pin`]: () => this.pin ?? {},
      [`POST ${api}/media/unban`]: request => {
        const { media } = request.fields('json', 'media');
        // An unknown id removes nothing, and the call still succeeds.
        this.bannedMedia = this.bannedMedia.filter(ban => ban.media !== media);
      },
      [`POST ${api}/wheel/spin/:token`]: (_, token) => this.account.tokens.check(token, 'widget'),
      [`POST ${api}/credits/roll`]: () => done,
      ...Object.assign({}, ...Object.keys(kinds).map(path => this.callsOf(path))),
    };
    const routes: Routes = {
      'GET /widgets/alert.wav': alertSound,
      'GET /static/tip-jar/jars/glass-:name.png': (_, name) => picture(name),
      'GET /image-defaults/:name': () => picture('Alert'),
      'GET /merch/:name': (_, name) => picture(name),
    };
    for (const [call, handle] of Object.entries(calls)) {
      // Puts the check ahead of each handler, so the handlers above need none of their own for the
      // "api" token.
      routes[call] = (request, ...segments) => {
        this.account.tokens.check(request.token(), 'api');
        return handle(request, ...segments) ?? done;
      };
    }
    for (const [path, { page, title }] of Object.entries(kinds)) {
      // A route with ":token" passes the token as the second argument. Other routes pass none, so
      // the default takes it from the query, as in /widgets/wheel?token=...
      routes[`GET ${page}`] = ({ query }, token = query.token) => {
        this.account.tokens.check(token, 'widget');
        const socket = `ws://${this.listener.host}/${path}`;
        return widgetPage({
          title,
          socket,
          isAlertBox: path === 'alertbox',
          state: this.stateOf(path),
        });
      };
    }
    return routes;
  }

  private callsOf(path: string): Routes {
    const { goalEvents } = kinds[path];
    // A kind with a goal uses its plain path for the goal and moves its settings one level down:
    // .../bitgoal/settings, but .../credits.
    const settingsPath = `${api}/${path}${goalEvents ? '/settings' : ''}`;
    return {
      // Spreading false or undefined adds nothing, so only the media kind carries banned media.
      [`GET ${settingsPath}`]: () => ({
        settings: this.settingsOf(path),
        ...extras[path],
        ...(path === 'media' && { banned_media: this.bannedMedia }),
      }),
      [`POST ${settingsPath}`]: request => this.save(path, request.fields('json')),
      ...(goalEvents && {
        [`GET ${api}/${path}`]: () => ({ goal: this.goalOf(path) }),
        // The first event announces a new goal, the second, sent on deletion, its end.
        [`POST ${api}/${path}`]: (request: ReceivedRequest) =>
          this.setGoal(path, goalEvents[0], readGoal(path, request)),
        [`DELETE ${api}/${path}`]: () => this.setGoal(path, goalEvents[1]),
      }),
    };
  }

  private save(path: string, body: Settings) {
    // A kind without a read function stores the body as it came.
    this.change(path, kinds[path].read?.(body) ?? body);
  }

  private setGoal(path: string, type: string, goal?: Settings) {
    // A call without a goal ends the present one; the event then carries an empty object, and the
    // pages are told a null goal.
    if (goal) this.goals.set(path, goal);
    else this.goals.delete(path);
    this.events.send({ type, message: goal ?? {} });
    this.tellPages(path, { state: this.stateOf(path) });
  }

  private stateOf(path: string) {
    return { settings: this.settingsOf(path), goal: this.goalOf(path) };
  }

  private tellPages(path: string, news: object) {
    for (const [page, shown] of this.pages) if (shown === path) page.send(JSON.stringify(news));
  }
}

function readGoal(path: string, request: ReceivedRequest): Settings {
  if (path === 'streamboss') {
    const boss = request.fields<Settings>('json', 'total_health', 'mode');
    // A new boss starts at full health: a total_health of 500 gives a current_health of 500 too.
    return { ...boss, boss_name: 'Ann', current_health: boss.total_health };
  }
  const { manual_goal_amount, ...goal } = request.fields<Settings>(
    'json',
    'title',
    'goal_amount',
    'ends_at',
  );
  // The amount to start from is saved under one name and served under another; without it the goal
  // starts at 0.
  return { ...goal, current_amount: manual_goal_amount ?? 0 };
}
