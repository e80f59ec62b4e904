/** Languages that the studio knows in more than one form. */
const regional = ['en-US', 'pt-BR', 'zh-CN'];

/** The user's language: "de", "pt-BR". */
export function systemLocale(environment: NodeJS.ProcessEnv): string {
  const { LC_ALL, LC_MESSAGES, LANG } = environment;
  const [, language, region] =
    /^([a-z]+)(?:_([A-Z]+))?/.exec(LC_ALL || LC_MESSAGES || LANG || '') ?? [];
  if (!language) return 'en-US';
  const tag = `${language}-${region}`;
  return regional.includes(tag) ? tag : language;
}
