import type { EmbeddedPage } from 'shell/client/embedded-page';
import { warnOfFailure } from 'util/requests';

/** A sheet of this kind is not subject to a site's rules against inline styles. */
export const addStylesScript = (styles: string) => `{
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(${JSON.stringify(styles)});
  document.adoptedStyleSheets = [...document.adoptedStyleSheets, sheet];
}`;

/** Lets the chat fill the dock's width. */
export const facebookLayoutScript = `{
  document.documentElement.style.overflowY = 'hidden';
  const chat = document.querySelector('iframe').contentDocument.querySelector('body > div > div > div');
  void Object.assign(chat.style, { marginLeft: 0, marginRight: 0, maxWidth: 'none' });
}`;

/** The page is somebody else's and can change any day: a script that fails costs a line in the log. */
export function adaptPage(page: EmbeddedPage, script: string) {
  page.runScript(script).catch(failure => warnOfFailure('A chat page was not adapted', failure));
}
