import type { SocketEvent } from 'services/websocket';
import type { TallylineDefinition, TallylineOutput, TallylineSettings } from './records';

/** The name of a train's settings, the type of the events that it counts, and whose they must be. */
const trainTable: Record<string, [setting: string, event: string, account?: string]> = {
  donation: ['train_tips', 'donation'],
  subscription: ['train_twitch_subscriptions', 'subscription', 'twitch_account'],
  trovo_subscription: ['train_trovo_subscriptions', 'subscription', 'trovo_account'],
  youtube_subscriber: ['train_youtube_subscribers', 'follow', 'youtube_account'],
  follow: ['train_twitch_follows', 'follow', 'twitch_account'],
  facebook_follow: ['train_facebook_follows', 'follow', 'facebook_account'],
  trovo_follow: ['train_trovo_follows', 'follow', 'trovo_account'],
  support: ['train_facebook_supports', 'support'],
  bits: ['train_twitch_bits', 'bits'],
  stars: ['train_facebook_stars', 'stars'],
  sponsor: ['train_youtube_sponsors', 'subscription', 'youtube_account'],
  superchat: ['train_youtube_superchats', 'superchat'],
};

function readAmount(amount: unknown) {
  const number = Number.parseFloat(String(amount));
  return Number.isFinite(number) ? number : 0;
}

const formatAmount = (amount: number | null) => (amount ? amount.toFixed(2) : '');

export const toLabel = (name: string) =>
  name
    .split('_')
    .map(word => word.charAt(0).toLocaleUpperCase() + word.slice(1))
    .join(' ');

/** Events of one kind in quick succession. Each one starts the countdown anew. */
export class TallylineTrain {
  readonly setting: string;
  readonly donationTrain: boolean;
  /** By a clock that nobody sets. Null while it doesn't run. */
  mostRecentEventAt: number | null = null;
  /** Outlasts the run, for those who show it always. */
  mostRecentName: string | null = null;
  counter = 0;
  mostRecentAmount: number | null = null;
  totalAmount = 0;

  constructor(readonly type: string) {
    [this.setting] = trainTable[type];
    this.donationTrain = type === 'donation';
  }

  get isRunning() {
    return this.mostRecentEventAt !== null;
  }

  /** The statistics that it gives. */
  get files(): TallylineDefinition[] {
    const whitelists = {
      counter: ['show_count'],
      latest_name: ['show_latest'],
      clock: ['duration', 'show_clock'],
      ...(this.donationTrain && { latest_amount: [], total_amount: [] }),
    };
    return Object.entries(whitelists).map(([part, settingsWhitelist]) => ({
      name: this.nameOf(part),
      label: toLabel(this.nameOf(part)),
      settings: { settingsStat: this.setting, settingsWhitelist },
    }));
  }

  counts(event: SocketEvent) {
    const [, type, account] = trainTable[this.type];
    return event.type === type && (!account || event.for === account);
  }

  add(items: Record<string, unknown>[]) {
    this.mostRecentEventAt = performance.now();
    for (const { name, amount } of items) {
      this.counter++;
      this.mostRecentName = typeof name === 'string' ? name : null;
      if (!this.donationTrain) continue;
      this.mostRecentAmount = readAmount(amount);
      this.totalAmount += this.mostRecentAmount;
    }
  }

  clear() {
    this.mostRecentEventAt = null;
    this.counter = 0;
    this.mostRecentAmount = null;
    this.totalAmount = 0;
  }

  /** Without the clock while it runs. */
  getTexts({ show_count, show_latest, show_clock }: TallylineSettings): TallylineOutput {
    const showsName = this.isRunning ? !!show_latest : show_latest === 'always';
    return {
      [this.nameOf('counter')]: this.counter || show_count === 'always' ? `${this.counter}` : '',
      [this.nameOf('latest_name')]: (showsName && this.mostRecentName) || '',
      ...(this.donationTrain && {
        [this.nameOf('latest_amount')]: formatAmount(this.mostRecentAmount),
        [this.nameOf('total_amount')]: formatAmount(this.totalAmount),
      }),
      ...(!this.isRunning && { [this.nameOf('clock')]: show_clock === 'always' ? '0:00' : '' }),
    };
  }

  /** Null once its time is over, and without a usable duration. */
  getClock({ duration }: TallylineSettings): TallylineOutput | null {
    const end = (this.mostRecentEventAt ?? 0) + Number.parseInt(String(duration), 10) * 1000;
    const seconds = Math.floor((end - performance.now()) / 1000);
    if (!Number.isFinite(seconds) || seconds < 0) return null;
    const clock = `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`;
    return { [this.nameOf('clock')]: clock };
  }

  private nameOf(part: string) {
    return `${this.type}_train_${part}`;
  }
}

export const createTrains = (): Record<string, TallylineTrain> =>
  Object.fromEntries(Object.keys(trainTable).map(type => [type, new TallylineTrain(type)]));
