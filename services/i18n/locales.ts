/** The languages that the studio offers, as far as a folder of texts ships for them. */
export const WHITE_LIST = [
  'en-US',
  'ru-RU',
  'zh-TW',
  'da-DK',
  'de-DE',
  'hu-HU',
  'it-IT',
  'ja-JP',
  'ko-KR',
  'pl-PL',
  'pt-PT',
  'pt-BR',
  'es-ES',
  'fr-FR',
  'tr-TR',
];

/** The language of the first start, by the language of the system. */
export const LANG_CODE_MAP: Record<string, string | undefined> = {
  cs: 'cs-CZ',
  de: 'de-DE',
  'en-US': 'en-US',
  es: 'es-ES',
  fr: 'fr-FR',
  it: 'it-IT',
  ja: 'ja-JP',
  ko: 'ko-KR',
  pl: 'pl-PL',
  pt: 'pt-PT',
  'pt-BR': 'pt-BR',
  ru: 'ru-RU',
  sk: 'sk-SK',
  th: 'th-TH',
  tr: 'tr-TR',
  'zh-CN': 'zh-CN',
};
