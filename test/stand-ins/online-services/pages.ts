import { Reply } from './replies';
import type { Routes } from './server';

const style = `
  :root { color-scheme: light dark; font: 16px/1.5 system-ui, sans-serif }
  body { max-width: 26rem; margin: 12vh auto; padding: 0 1.5rem }
  h1 { font-size: 1.5rem; line-height: 1.25 }
  a { display: block; margin: .5rem 0; padding: .6rem 1rem; border: 1px solid #8888;
      border-radius: 6px; color: inherit; text-align: center; text-decoration: none }
  a:hover, a:focus { background: #17756a; color: white }
  footer { margin-top: 2rem; font-size: .8rem; opacity: .7 }`;

const escapeHtml = (text: string) =>
  text.replace(/[<>&"]/g, character => `&#${character.charCodeAt(0)};`);

/** `links` are addresses by their labels. The first has the focus. */
export function page(title: string, text = '', links: Record<string, string> = {}) {
  const anchors = Object.entries(links).map(
    ([label, address]) => `<a href="${escapeHtml(address)}" autofocus>${escapeHtml(label)}</a>`,
  );
  const html = `<!doctype html><html lang="en"><title>${escapeHtml(title)}</title>
    <style>${style}</style><h1>${escapeHtml(title)}</h1><p>${escapeHtml(text)}</p>
    ${anchors.join('')}<footer>This is a stand-in. Nothing here leaves this machine.</footer>`;
  return new Reply(200, { 'content-type': 'text/html; charset=utf-8' }, html);
}

/** The links of a page that `page` made. */
export function readLinks(html: string): Record<string, string> {
  const plain = (text: string) =>
    text.replace(/&#(\d+);/g, (_, code) => String.fromCharCode(Number(code)));
  const anchors = [...html.matchAll(/<a href="(.*?)".*?>(.*?)<\/a>/g)];
  return Object.fromEntries(anchors.map(([, address, label]) => [plain(label), plain(address)]));
}

/** Pages that only have to be there: titles by their paths. */
export const plainPages = (titles: Record<string, string>): Routes =>
  Object.fromEntries(
    Object.entries(titles).map(([path, title]) => [`GET ${path}`, () => page(title)]),
  );

/** A tile with the first letter of a name, in a colour of its own. */
export function picture(name: string) {
  const hue = [...name].reduce((sum, character) => sum * 7 + character.charCodeAt(0), 0) % 360;
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="60" height="80">
    <rect width="60" height="80" fill="hsl(${hue} 50% 40%)"/>
    <text x="30" y="52" font-family="sans-serif" font-size="36" text-anchor="middle" fill="white"
    >${escapeHtml(name[0])}</text></svg>`;
  return new Reply(200, { 'content-type': 'image/svg+xml' }, drawing);
}
