import { countBytes, cutText } from './cut-text';

/** An encrypted home takes 143 bytes, where other disks take 255. Some of them are a write's, for "name.partial". */
const mostBytes = 143 - '.partial'.length;

/** For names that the user sees and can shorten: titles that differ only at their ends stay apart. */
export const mostBytesElsewhere = 255;

/** For each name of a file or a folder that is made out of a title: its start gives way, the ending stays. */
export const fitFileName = (start: string, ending = '', most = mostBytes) =>
  cutText(start, most - countBytes(ending), countBytes) + ending;
