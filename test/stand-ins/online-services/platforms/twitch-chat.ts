import { Reply } from '../replies';
import type { ReceivedRequest } from '../request';

export const chatColor = '#2b1b4d';

const style = `
  body { margin: 0; background: ${chatColor}; color: white; font: 13px/1.5 system-ui, sans-serif }
  .stream-chat-header { position: relative; height: 40px; line-height: 40px; text-align: center }
  .chat-line__message { padding: 4px 12px }
  .chat-author__display-name { font-weight: bold; margin-right: .4em }
  .chat-input { position: fixed; inset: auto 0 0; padding: 12px; background: #555 }`;

const badge = (name: string) => `<div hidden><img class="chat-badge" alt="${name}"></div>`;

const twitchLine = (user: string, badges: string[], body: string) => `
  <div class="chat-line__message"><span class="chat-line__username-container"><span>${badges.map(badge).join('')}</span
  ><span class="chat-author__display-name" data-a-user="${user}">${user}</span></span
  ><span data-a-target="chat-line-message-body">${body}</span></div>`;

const text = (words: string) => `<span class="text-fragment">${words}</span>`;

/** As FrankerFaceZ redraws one. */
const ffzLine = `
  <div class="chat-line__message" data-user="dee"><span class="chat-line__message--badges"><span data-badge="subscriber"></span></span
  ><span class="chat-author__display-name">dee</span><span class="message">${text('Look:')}<span class="ffz--inline"
  ><img class="ffz-emote" alt="Cat"></span><span class="ffz--inline"><img data-id="88" alt="Wow"></span></span></div>`;

const linesOf = (host: unknown) => [
  twitchLine('ben', [], text('Hello &lt;b&gt;everybody')),
  twitchLine(
    'cleo',
    ['Moderator', 'VIP'],
    `<div class="chat-line__message--emote-button"><img class="chat-line__message--emote" loading="lazy" hidden src="https://${host}/emoticons/v2/25/default" alt="Smile"></div>${text('Good game')}${text('<img class="bttv-emote-image" alt="Clap">')}`,
  ),
  ffzLine,
];

/** A pop-out chat with the element names of the real one. */
export const chatPage = ({ headers }: ReceivedRequest) =>
  new Reply(
    200,
    { 'content-type': 'text/html; charset=utf-8' },
    `<!doctype html><html lang="en"><title>Twitch chat</title><style>${style}</style>
    <section class="stream-chat"><div class="stream-chat-header">Twitch chat (stand-in)</div>
    ${linesOf(headers.host).join('')}<div class="chat-input">Send a message</div></section>`,
  );

export const emoteScript = (name: string) => () =>
  new Reply(200, { 'content-type': 'text/javascript' }, `document.body.dataset.${name} = 'on'`);
