import { isRecord } from 'util/records';

export interface Announcement {
  id: number;
  header: string;
  subHeader: string;
  linkTitle: string;
  thumbnail: string;
  link: string;
  /** With "tarvo" the link names a page of the studio. */
  linkTarget: string;
  type: number;
  params: Record<string, string>;
  /** Following the link closes the banner or the news window. */
  closeOnLink: boolean;
}

const toText = (value: unknown) => (typeof value === 'string' ? value : '');
const toInteger = (value: unknown) => (Number.isInteger(value) ? (value as number) : 0);

/** Whatever was sent, with members that a view can show. An id of 0 means that it is none. */
export function readAnnouncement(sent: unknown): Announcement {
  const fields = isRecord(sent) ? sent : {};
  const params = Object.entries(isRecord(fields.params) ? fields.params : {});
  return {
    id: toInteger(fields.id),
    header: toText(fields.header),
    subHeader: toText(fields.subHeader),
    linkTitle: toText(fields.linkTitle),
    thumbnail: toText(fields.thumbnail),
    link: toText(fields.link),
    linkTarget: toText(fields.linkTarget),
    type: toInteger(fields.type),
    params: Object.fromEntries(
      params.map(([key, value]) => [key, typeof value === 'number' ? `${value}` : toText(value)]),
    ),
    closeOnLink: Boolean(fields.closeOnLink),
  };
}

/** A link into the studio has its parameters between commas: "Grow?a=1,b=2". */
function splitLink(item: Announcement): Announcement {
  const [link, query] = item.link.split('?');
  if (item.linkTarget !== 'tarvo' || !query) return item;
  const pairs = query.split(',').map(pair => pair.split('='));
  return {
    ...item,
    link,
    params: Object.fromEntries(pairs.map(([key, text]) => [key, text ?? ''])),
  };
}

export function readNews(sent: unknown): Announcement[] {
  if (!Array.isArray(sent) || sent.some(item => typeof item?.link !== 'string')) {
    throw new Error('The answer is no list of announcements');
  }
  return sent.map(readAnnouncement).map(splitLink);
}
