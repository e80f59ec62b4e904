import dayjs from 'dayjs';
import relativeTime from 'dayjs/plugin/relativeTime';

dayjs.extend(relativeTime);

/** Such as "3 minutes ago". Its library is too large for a window's first scripts. */
export const timeAgo = (time: number | string) => dayjs(time).fromNow();

/** Such as "3 minutes". */
export const ageOf = (time: number) => dayjs(time).fromNow(true);
