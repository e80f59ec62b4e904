import { countBytes, cutText } from './cut-text';

/** What an encrypted home takes, where other disks take 255. */
export const mostBytesAtHome = 143;

/** Some of them are a write's, for "name.partial". */
const mostBytes = mostBytesAtHome - '.partial'.length;

/** For names that the user sees and can shorten: titles that differ only at their ends stay apart. */
export const mostBytesElsewhere = 255;

/** For each name of a file or a folder that is made out of a title: its start gives way, the ending stays. */
export const fitFileName = (start: string, ending = '', most = mostBytes) =>
  cutText(start, most - countBytes(ending), countBytes) + ending;
