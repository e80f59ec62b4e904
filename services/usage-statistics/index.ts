import { arch, cpus, platform, release, totalmem } from 'node:os';
import { Inject, Service } from 'services/core';
import { getAddress, type UrlService } from 'services/hosts';
import { isKnownAddress } from 'services/hosts/addresses';
import type { UserService } from 'services/user';
import { getBuildId } from 'services/utils/build-id';
import { getEnvironment } from 'util/build-mode';
import { authorizedHeaders, sendRequest, warnOfFailure } from 'util/requests';
import { timeUntil, within } from 'util/time';

const sendingPeriod = 30_000;
const heartbeatPeriod = 10 * 60_000;
/** The studio doesn't stay open for its statistics. */
const lastSendingLimit = 1000;

interface AnalyticsEvent {
  event: string;
  value: unknown;
  product: 'TARVO';
  version?: string;
  count: 1;
  uuid: string;
  time: string;
  userId?: number;
}

/** Tells the maker how the studio is used. What can't be sent is lost, and nobody waits for it. */
export class UsageStatisticsService extends Service {
  @Inject() private userService!: UserService;
  @Inject() private urlService!: UrlService;

  private queue: AnalyticsEvent[] = [];
  private lastSending = -sendingPeriod;
  private timer: NodeJS.Timeout | undefined;
  private startTime = new Date();
  private features = new Set<string>();

  override init() {
    const beat = () => this.recordAnalyticsEvent('Heartbeat', { bundle: getBuildId() });
    setInterval(beat, heartbeatPeriod).unref();
  }

  /** Sent at once. */
  async recordEvent(event: string, metadata: Record<string, unknown> = {}) {
    const { auth } = this.userService.state;
    const data = { ...metadata, os: platform(), ...(auth && { platform: auth.primaryPlatform }) };
    const address = this.urlService.getQuillmarchApi('log');
    await this.post('Error sending a usage event', address, {
      event,
      tarvo_user_id: this.userService.getLocalUserId(),
      version: getEnvironment().TARVO_VERSION,
      data: JSON.stringify(data),
    });
  }

  /** Sent with others, at most every 30 seconds. */
  recordAnalyticsEvent(event: string, value: unknown) {
    this.addToQueue(event, value);
    if (this.timer) return;
    const pause = timeUntil(this.lastSending + sendingPeriod);
    this.timer = setTimeout(() => void this.sendAnalytics(), pause).unref();
  }

  recordClick(component: string, target: string) {
    this.recordAnalyticsEvent('Click', { component, target });
  }

  recordShown(component: string, target?: string) {
    this.recordAnalyticsEvent('Shown', { component, target });
  }

  /** Told once, when the studio ends. */
  recordFeatureUsage(feature: string) {
    this.features.add(feature);
  }

  getSysInfo() {
    const processors = cpus();
    return {
      os: { platform: platform(), release: release() },
      arch: arch(),
      cpu: processors[0]?.model,
      cores: processors.length,
      mem: totalmem(),
    };
  }

  /** Ends the record of this run and sends what is left. */
  async flushEvents() {
    this.addToQueue('Session', {
      startTime: this.startTime,
      endTime: new Date(),
      features: [...this.features],
      sysInfo: this.getSysInfo(),
    });
    await within(lastSendingLimit, this.sendAnalytics()).catch(() =>
      console.warn('The last statistics could not be sent in time'),
    );
  }

  private addToQueue(event: string, value: unknown) {
    const { userId } = this.userService.state;
    this.queue.push({
      event,
      value,
      product: 'TARVO',
      version: getEnvironment().TARVO_VERSION,
      count: 1,
      uuid: this.userService.getLocalUserId(),
      time: new Date().toISOString(),
      ...(userId !== undefined && { userId }),
    });
  }

  private async sendAnalytics() {
    clearTimeout(this.timer);
    this.timer = undefined;
    this.lastSending = performance.now();
    const analyticsTokens = this.queue;
    this.queue = [];
    if (analyticsTokens.length === 0) return;
    const address = getAddress('analitycs', '/tarvo/data/ping');
    await this.post('Error sending analytics events', address, { analyticsTokens });
  }

  private async post(fault: string, address: string, body: object) {
    if (!isKnownAddress(address)) throw new Error('The address is not one of the maker');
    const headers = authorizedHeaders(this.userService.apiToken);
    headers.set('Content-Type', 'application/json');
    try {
      const response = await sendRequest(address, {
        method: 'POST',
        headers,
        body: JSON.stringify(body),
      });
      if (!response.ok) throw response;
    } catch (failure) {
      warnOfFailure(fault, failure);
    }
  }
}
