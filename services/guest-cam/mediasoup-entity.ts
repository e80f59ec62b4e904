import { Inject } from 'services/core';
import type { SourcesService } from 'services/sources';
import type { GuestCamService } from '.';
import type { PluginResult, WebRTCRequest } from './records';

/** Carries parameters between the media server and the connector, on behalf of one connector source. */
export abstract class MediasoupEntity {
  @Inject() protected guestCamService!: GuestCamService;
  @Inject() protected sourcesService!: SourcesService;

  destroyed = false;
  private releaseMutex: (() => void) | null = null;

  constructor(public sourceId?: string) {}

  getSource() {
    return this.sourceId ? this.sourcesService.views.getSource(this.sourceId) : null;
  }

  /** Refused after `destroy`: the socket may be that of another room by now. */
  async sendWebRTCRequest<Answer = unknown>(request: WebRTCRequest): Promise<Answer> {
    if (this.destroyed) throw new Error('Attempted to make WebRTC request from destroyed entity');
    return this.guestCamService.sendWebRTCRequest(request);
  }

  async makeObsRequest(name: string, argument?: unknown): Promise<PluginResult> {
    if (this.destroyed) throw new Error('Attempted to make OBS request from destroyed entity');
    const result = await this.guestCamService.makeObsRequest(this.sourceId, name, argument);
    this.guestCamService.log('OBS REQUEST', name, argument, result);
    return result || {};
  }

  /**
   * The connector holds one conversation at a time, so the work waits for all earlier work, also for
   * that of this object.
   */
  async withMutex<Result>(work: () => Promise<Result>): Promise<Result> {
    this.releaseMutex = await this.guestCamService.pluginMutex.wait();
    const release = this.releaseMutex;
    try {
      if (this.destroyed) throw new Error('Attempted to work in a destroyed entity');
      return await work();
    } catch (error) {
      this.complain('Got error executing within mutex, unlocking mutex', error);
      throw error;
    } finally {
      if (this.releaseMutex === release) this.unlockMutex();
    }
  }

  unlockMutex() {
    const release = this.releaseMutex;
    this.releaseMutex = null;
    release?.();
  }

  destroy() {
    this.destroyed = true;
    this.unlockMutex();
  }

  /** Work that `destroy` has cut off is no failure. */
  complain(what: string, error: unknown) {
    if (!this.destroyed) this.guestCamService.error(what, error);
  }

  /** For a request whose acknowledgement says nothing, and need not come. */
  protected tellServer(type: string, data: object) {
    this.sendWebRTCRequest({ type, data }).catch(() => {});
  }

  /** It can only fail when the connector is gone, and with it what was to be stopped. */
  protected stopInPlugin(name: string, argument = '') {
    this.makeObsRequest(name, argument).catch(() => {});
  }
}
