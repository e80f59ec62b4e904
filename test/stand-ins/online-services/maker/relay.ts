/*
 * Keeps the targets to which a stream is passed on, and the stream keys of the two modes. The
 * studio reads and changes them through the authorized routes. `addressesFor` joins both: from the
 * key of an incoming stream it finds the targets of that mode and where each is to be sent.
 */
import type { Account } from '../account';
import { page } from '../pages';
import { demand, Refusal } from '../replies';
import type { Routes } from '../server';

type Mode = 'landscape' | 'portrait';

interface Target {
  id: number;
  platform: string;
  streamKey: string;
  /**
   * A target without a mode counts as landscape.
   */
  mode?: Mode;
}

const knownPlatforms = ['twitch', 'youtube', 'facebook', 'trovo'];

/** The API of the maker's relay, and its chat. Tests read and set its members. */
export class Relay {
  /**
   * Only reported by the status route. The other routes answer all the same.
   */
  isUp = true;
  isEnabled = true;
  targets: Target[] = [];
  /** Each is made when it is first asked for. */
  readonly keys: Partial<Record<Mode, string>> = {};
  /**
   * It only grows, so the id of a deleted target is not given out again.
   */
  private count = 0;

  constructor(
    private account: Account,
    private ingestOf: (name: string) => string,
  ) {}

  /** The whole addresses to which a stream with that key goes on. */
  addressesFor(key: string): string[] {
    if (!this.isEnabled) return [];
    // With the landscape key, a twitch target with the key `abc` gives the ingest address of
    // twitch followed by `/abc`. The `streamKey` of a relay target is a whole address already. A
    // mode whose key was never asked for matches nothing.
    return this.targets
      .filter(({ mode = 'landscape' }) => this.keys[mode] === key)
      .map(({ platform, streamKey }) =>
        platform === 'relay' ? streamKey : `${this.ingestOf(platform)}/${streamKey}`,
      );
  }

  readonly routes: Routes = {
    'GET /api/v1/rst/util/status': () => [{ name: 'restream', status: this.isUp }],
    'GET /api/v1/rst/ingest': request => {
      this.account.authorize(request);
      return { server: this.ingestOf('relay') };
    },
    'GET /api/v1/rst/user/settings': request => {
      this.account.authorize(request);
      const { mode = 'landscape' } = request.query;
      demand(mode === 'landscape' || mode === 'portrait', 'the mode landscape or portrait');
      // Made once per mode, so that asking again gives the key by which a running stream is known.
      this.keys[mode] ??= this.account.tokens.issue('relay-key');
      return { streamKey: this.keys[mode], enabled: this.isEnabled };
    },
    'PUT /api/v1/rst/user/settings': request => {
      this.account.authorize(request);
      const names = ['enabled', 'dcProtection', 'idleTimeout'];
      this.isEnabled = request.fields<{ enabled: boolean }>('json', ...names).enabled;
      return {};
    },
    'GET /api/v1/rst/targets': request => {
      this.account.authorize(request);
      return this.targets;
    },
    'DELETE /api/v1/rst/targets/:id': (request, id) => {
      this.account.authorize(request);
      const others = this.targets.filter(target => target.id !== Number(id));
      // The same length means that nothing was removed.
      if (others.length === this.targets.length) throw new Refusal(404, 'There is no such target');
      this.targets = others;
      return {};
    },
    'POST /api/v1/rst/targets': request => {
      this.account.authorize(request);
      const names = ['platform', 'streamKey', 'enabled', 'dcProtection', 'idleTimeout', 'label'];
      // The body is a list, so the names become paths into its first element, such as
      // `0.platform`.
      const sent = request.fields<Target[]>('json', ...names.map(name => `0.${name}`));
      // All are checked before one is added, so a bad target leaves the list as it was.
      for (const { platform, streamKey } of sent) {
        if (platform === 'relay') demand(/^rtmps?:\/\/./.test(streamKey), 'a whole address');
        else demand(knownPlatforms.includes(platform) && streamKey, 'a known platform with a key');
      }
      // The new id comes after the spread and so wins over one that was sent. The first is 1.
      const made = sent.map(target => ({ ...target, id: ++this.count }));
      this.targets.push(...made);
      return made;
    },
    'GET /embed/chat': request => {
      this.account.tokens.check(request.parameter('oauth_token'), 'api');
      return page('Chat', 'Nobody has written yet.');
    },
  };
}
