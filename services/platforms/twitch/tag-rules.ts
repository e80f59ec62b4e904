export const longestTag = 25;

export const isWord = (tag: string) => /^[\p{L}\p{N}\p{M}]+$/u.test(tag);

/** For one other tag, Twitch refuses the whole update of a channel. */
export const isTag = (tag: string) => isWord(tag) && tag.length <= longestTag;
