/**
 * Without capitals, accents and the strokes and dots of a Polish l and a Turkish i: whoever searches
 * may leave them out. Korean syllables and the marks of Japanese ones stay: they make other letters.
 */
export const toPlain = (text: string) =>
  text
    .normalize('NFKD')
    .replace(/[\u0300-\u036f]/g, '')
    .normalize('NFC')
    .toLowerCase()
    .replaceAll('ı', 'i')
    .replaceAll('ł', 'l');
