import type { EmbeddedPage } from 'shell/client/embedded-page';

const cookieName = 'langCode';

/** The value that the page's cookie needs; null when it names the locale already. */
export function getLanguageCookie(cookies: string, locale: string): string | null {
  const values = cookies
    .split('; ')
    .filter(cookie => cookie.startsWith(`${cookieName}=`))
    .map(cookie => cookie.slice(cookieName.length + 1));
  const value = values.length === 1 ? values[0] : '';
  const [language, region] = locale.toLowerCase().split('-');
  if (value.toLowerCase().includes(`${language}-${region}`)) return null;
  // Pages differ in how they write the region; each keeps its way.
  const first = value.split('-')[1]?.[0];
  const isUpperCase = first !== undefined && first === first.toUpperCase();
  return `${language}-${isUpperCase ? region.toUpperCase() : region}`;
}

/** Makes every document of the page speak the language, by its cookie. */
export function keepLanguageCookie(page: Pick<EmbeddedPage, 'on' | 'runScript'>, locale: string) {
  const setLanguage = async () => {
    const value = getLanguageCookie(String(await page.runScript('document.cookie')), locale);
    if (value === null) return;
    const cookie = JSON.stringify(`${cookieName}=${value}; path=/`);
    const cookies = await page.runScript(`document.cookie = ${cookie}; document.cookie`);
    // A page that refuses the cookie would load again and again.
    if (getLanguageCookie(String(cookies), locale) === null) {
      await page.runScript('location.reload()');
    }
  };
  // A document that is left meanwhile has a successor, which gets its turn.
  page.on('document-ready', () => setLanguage().catch(() => {}));
}
