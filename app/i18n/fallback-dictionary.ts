const files = import.meta.glob<Record<string, string>>('./en-US/*.json', {
  eager: true,
  import: 'default',
});

/** All English texts. They are part of the bundles, so that a text is there before any file is read. */
export const fallbackDictionary: Record<string, string> = Object.assign(
  {},
  ...Object.values(files),
);
