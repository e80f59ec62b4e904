/*
 * Plays the platform of apps: it lists what is installed, tells which app a token belongs to, and
 * serves the apps' files. The questions about the account go through its guard, while files, icons
 * and the sign-in lie outside it. Lists are made at each request from the public fields, so an app
 * added to `installed` shows at once.
 */
import type { Account } from '../account';
import { picture } from '../pages';
import { Refusal, Reply, redirect } from '../replies';
import type { Routes } from '../server';
import { appFiles, manifests } from './app-files';

type AppId = keyof typeof manifests;

const types = { html: 'text/html; charset=utf-8', js: 'text/javascript' };

/** The maker's platform of apps, with the files of two small ones and the sign-in of the first. */
export class Apps {
  /**
   * Must be set before a record is made, since the addresses in it begin with this.
   */
  origin = '';
  installed: AppId[] = [];
  /** They are listed before the installed ones, as they stand. */
  moreRecords: unknown[] = [];
  devMode = false;
  /** Further files by their paths below "/apps/". */
  readonly files: Record<string, string> = { ...appFiles };
  readonly routes: Routes;

  constructor(account: Account) {
    this.routes = {
      ...account.guard({
        'GET /api/v1/sdk/installed_apps': () => [
          ...this.moreRecords,
          ...this.installed.map(id => this.recordOf(id)),
        ],
        'GET /api/v1/sdk/is_app_store_visible': () => ({ is_app_store_visible: true }),
        'GET /api/v1/sdk/dev_mode': () => ({ dev_mode: this.devMode }),
        'GET /api/v1/sdk/app_id': request => ({
          id_hash: /^token-of-(\w+)$/.exec(request.parameter('app_token'))?.[1],
        }),
      }),
      'GET /apps/:id/icon.svg': (_, id) => picture(id.toUpperCase()),
      'GET /apps/*': (_, path) => {
        if (!(path in this.files)) throw new Refusal(404, 'There is no such file');
        // The cast is for the compiler alone. Other endings do come, and then the fallback
        // applies, as for `notes.png`.
        const type = types[path.split('.').at(-1) as 'html'] ?? 'application/octet-stream';
        return new Reply(200, { 'content-type': type }, this.files[path]);
      },
      'GET /app-sign-in/allow': () => redirect('tarvo-oauth://done?state=1#code=granted'),
    };
  }

  /**
   * The token holds the id, which the route `app_id` cuts out again: `token-of-plain` gives
   * `plain`, and a token of another shape gives undefined.
   */
  recordOf(id: AppId) {
    const address = `${this.origin}/apps/${id}`;
    return {
      id_hash: id,
      manifest: { ...manifests[id], authorizationUrls: [`${address}/sign-in.html`] },
      is_beta: false,
      cdn_url: address,
      app_token: `token-of-${id}`,
      icon: `${address}/icon.svg`,
      delisted: id === 'plain',
    };
  }
}
