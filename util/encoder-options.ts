/** x264 reads or writes a file for these, however they are spelled and also behind "no-". */
const fileOptions = /yuv|stats|pass|file|cqm|clbin|csv|output|index/i;

/** Options of x264 stand between blanks or colons. No quote or backslash hides a name. */
export const withoutFileOptions = (options: unknown): string =>
  String(options ?? '')
    .replace(/[^\s:]+[\s:]*/g, option => {
      const [name] = option.replace(/['\\]/g, '').split('=');
      return fileOptions.test(name) ? '' : option;
    })
    .replace(/[\s:]+$/, '');
