import { countBytes, cutText } from './cut-text';

/** An encrypted home takes 143 bytes, where other disks take 255. Some of them are a write's, for "name.partial". */
const mostBytes = 143 - '.partial'.length;

/** For each name of a file or a folder that is made out of a title: its start gives way, the ending stays. */
export const fitFileName = (start: string, ending = '') =>
  cutText(start, mostBytes - countBytes(ending), countBytes) + ending;
