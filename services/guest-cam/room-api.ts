import { Inject } from 'services/core';
import type { UrlService } from 'services/hosts';
import { hideInLog } from 'services/secrets/hide-in-log';
import type { UserService } from 'services/user';
import { Utils } from 'services/utils';
import { authorizedHeaders, jfetch } from 'util/requests';
import type { GuestCamService } from '.';
import { log } from './log';

interface SocketConfig {
  url: string;
  token: string;
  host: { name: string; maxGuests: number };
}

/** One entry of a list of ICE servers. */
interface TurnConfig {
  credential?: string;
  expires_at: number;
}

/** The maker's API for the user's own room, and for the one that the user is a guest in. */
export class RoomApi {
  @Inject() private guestCamService!: GuestCamService;
  @Inject() private urlService!: UrlService;
  @Inject() private userService!: UserService;

  private turn: { hash: string; config: TurnConfig } | null = null;

  getOwnRoom() {
    return this.ask<{ hash: string; room: string }>('current');
  }

  regenerate() {
    return this.ask<{ hash: string }>('regenerate', 'POST');
  }

  async getSocketConfig(hash = this.otherHash) {
    const config = await this.askOfRoom<SocketConfig>('io/config', hash);
    hideInLog(config.token);
    return config;
  }

  async getTurnConfig(): Promise<TurnConfig> {
    const { turn, otherHash: hash } = this;
    if (turn?.hash === hash && turn.config.expires_at > Date.now()) return turn.config;
    const config = await this.askOfRoom<TurnConfig>('turn/config', hash);
    hideInLog(config.credential);
    log('Fetched new TURN config', config);
    this.turn = { hash, config };
    return config;
  }

  forgetAccount() {
    this.turn = null;
  }

  /** Empty in the user's own room. */
  private get otherHash() {
    return Utils.env.QMD_GUEST_CAM_HASH || this.guestCamService.state.joinAsGuestHash || '';
  }

  private async askOfRoom<Answer>(path: string, hash: string): Promise<Answer> {
    if (!hash) return this.ask(path);
    // However they are encoded, an address takes these for a way to another folder.
    if (hash === '.' || hash === '..') throw new Error('This is no invite link');
    return jfetch(this.addressOf(`${path}/${encodeURIComponent(hash)}`));
  }

  private ask<Answer>(path: string, method = 'GET') {
    const headers = authorizedHeaders(this.userService.apiToken);
    return jfetch<Answer>(this.addressOf(path), { method, headers }, { forceJson: true });
  }

  private addressOf(path: string) {
    return this.urlService.getQuillmarchApi(`streamrooms/${path}`);
  }
}
