import { isRecord } from 'util/records';
import { v4 as uuid } from 'uuid';

type Count = number | string;

/** In the service's own names: a record goes back there when its alert is repeated. */
export interface RecentEventRecord {
  type: string;
  /** Such as "twitch_account". */
  platform?: string;
  name?: string;
  from?: string;
  gifter?: string;
  amount?: Count;
  formatted_amount?: string;
  formattedAmount?: string;
  currency?: string;
  skill?: string;
  displayString?: string;
  message?: string;
  comment?: string;
  product?: string;
  raiders?: number;
  title?: string;
  months?: number;
  streak_months?: number;
  sub_plan?: Count;
  sub_type?: string;
  crate_item?: { name: string };
  recurring_donation?: { months: number };
  /** Of a fetched event; in UTC unless it names a zone. */
  created_at?: string;
  /** When the socket brought it. */
  iso8601Created?: string;
  /** What the service keeps the read flag under. */
  hash: string;
  uuid: string;
  read: boolean;
}

type RawEvent = Record<string, unknown>;

export const SUPPORTED_EVENTS = [
  'merch',
  'donation',
  'quillmarchcharitydonation',
  'follow',
  'subscription',
  'bits',
  'sticker',
  'effect',
  'like',
  'raid',
  'stars',
  'support',
  'share',
  'superchat',
  'pledge',
  'eldonation',
  'tiltifydonation',
  'donordrivedonation',
  'justgivingdonation',
  'treat',
];

/** Texts and numbers that a row is made of. */
const shownFields = [
  'type',
  'platform',
  'name',
  'from',
  'gifter',
  'amount',
  'formatted_amount',
  'currency',
  'skill',
  'displayString',
  'message',
  'comment',
  'product',
  'raiders',
  'title',
  'months',
  'streak_months',
  'sub_plan',
  'sub_type',
  'created_at',
];
const fetchedFields = [
  ...shownFields,
  'crate_item',
  'display_name',
  'from_display_name',
  'viewers',
  'host_type',
  'since',
];

const readAfter = 30 * 24 * 60 * 60 * 1000;

export function getHashForRecentEvent(event: object): string {
  return identityOf(event as RawEvent).join(':');
}

function identityOf(event: RawEvent): unknown[] {
  const { type, name, from, message, createdAt } = event;
  const amount = Number.parseInt(String(event.amount), 10);
  switch (type) {
    case 'donation':
    case 'bits':
    case 'donordrivedonation':
    case 'eldonation':
    case 'justgivingdonation':
    case 'superheart':
    case 'tiltifydonation':
    case 'stars':
      return [type, name, message, amount];
    case 'follow':
    case 'redemption':
    case 'superchat':
      return [type, name, message];
    case 'loyalty_store_redemption':
      return [type, from, message];
    case 'pledge':
      return [type, name, amount, from];
    case 'prime_sub_gift':
      return [type, name, event.streamer, event.giftType];
    case 'sticker':
      return [name, type, event.currency];
    case 'raid':
      return [type, name, from];
    case 'subscription':
      return [type, String(name ?? '').toLowerCase(), message];
    case 'treat':
      return [type, name, event.title, message, createdAt];
    case 'like':
    case 'share':
    case 'support':
      return [type, name, event._id];
    case 'merch':
      return [type, message, createdAt];
    default:
      return [type, event._id];
  }
}

/** In milliseconds; NaN for an event without a time. */
export function timeOf({ iso8601Created, created_at }: RecentEventRecord): number {
  const text = String(iso8601Created ?? created_at);
  const lacksZone = /^\d{4}-\d\d-\d\d[T ][\d:.]+$/.test(text);
  return Date.parse(lacksZone ? `${text.replace(' ', 'T')}Z` : text);
}

function requireShowable(event: RawEvent): RecentEventRecord {
  const values = [...shownFields, 'formattedAmount'].map(field => event[field]);
  values.push(Object(event.crate_item).name, Object(event.recurring_donation).months);
  if (values.some(value => value && typeof value === 'object'))
    throw new Error('It has a record in the place of a text');
  if (typeof event.type !== 'string') throw new Error('It has no type');
  return event as unknown as RecentEventRecord;
}

/** Each that is malformed is left out, with a line in the log. */
function readEach(list: unknown, read: (event: RawEvent) => RawEvent | null) {
  return (Array.isArray(list) ? list : [null]).flatMap(raw => {
    try {
      if (!isRecord(raw)) throw new Error('It is no record in a list');
      const event = read(raw);
      return event ? [requireShowable(event)] : [];
    } catch (error) {
      console.warn(`A recent event is left out: ${(error as Error).message}`);
      return [];
    }
  });
}

const identify = (event: RawEvent) => ({
  hash: getHashForRecentEvent(event),
  uuid: uuid(),
  read: false,
});

export const readFetchedEvents = (lists: object) =>
  Object.values(lists).flatMap(list =>
    readEach(list, event => ({
      ...Object.fromEntries(
        fetchedFields.filter(field => field in event).map(field => [field, event[field]]),
      ),
      ...identify(event),
    })),
  );

export const readSocketEvents = (type: string, platform: string | undefined, messages: unknown) =>
  readEach(messages, message => {
    if (message.isTest || message.isPreview || message.repeat) return null;
    const event = { ...message, platform, type };
    return {
      ...event,
      ...identify(event),
      iso8601Created: new Date().toISOString(),
      ...((type === 'sticker' || type === 'effect') && {
        amount: message.skill_amount,
        name: message.sender_name,
        currency: message.skill_currency,
        skill: message.skill_name,
      }),
    };
  });

/** With their read flags, and the newest first. */
export function arrangeFetched(events: RecentEventRecord[], receipts: Record<string, unknown>) {
  const oldest = Date.now() - readAfter;
  return events
    .map(event => ({ event, time: timeOf(event) }))
    .sort((a, b) => (b.time || 0) - (a.time || 0))
    .map(({ event, time }) => ({ ...event, read: Boolean(receipts[event.hash]) || time < oldest }));
}

/** What the socket brought during a fetch goes first, and takes the place of its fetched twin. */
export function joinArrivals(arrivals: RecentEventRecord[], fetched: RecentEventRecord[]) {
  const rest = [...fetched];
  for (const arrival of arrivals) {
    // Anew: a sticker gets its name only after its own key is made.
    const hash = getHashForRecentEvent(arrival);
    const twin = rest.findIndex(event => event.hash === hash);
    if (twin >= 0) rest.splice(twin, 1);
  }
  return [...arrivals, ...rest];
}
