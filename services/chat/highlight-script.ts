import { getHost } from 'services/hosts';
import { $t } from 'services/i18n';
import { addStylesScript } from './page-scripts';

const thumbtack = encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 22 22"><path fill="white" d="M7 4h8v2h-1.5v4l2.5 2v2h-4.25v4L11 19.5 10.25 18v-4H6v-2l2.5-2V6H7z"/></svg>',
);

const styles = `
  .chat-line__message { position: relative }
  .tarvo-chat-highlight-icon {
    position: absolute; top: 0; right: 44px; width: 22px; height: 22px; border-radius: 4px;
    background: #17756a url("data:image/svg+xml,${thumbtack}"); opacity: 0; cursor: pointer;
  }
  .chat-line__message:hover .tarvo-chat-highlight-icon { opacity: 1 }
  .tarvo-chat-highlight-unpin {
    position: absolute; top: 20px; left: 50%; width: 80%; height: 40px; translate: -50% -50%;
    border: 0; border-radius: 4px; background: #17756a; color: white; font: inherit; font-weight: 600;
    text-align: center; cursor: pointer; opacity: 0;
  }`;

/** Lines are drawn by Twitch or by FrankerFaceZ. Each of these throws when a piece is missing. */
const readingLines = () => String.raw`
  const byClass = (parent, name) => parent.getElementsByClassName(name)[0];

  const readFFZLine = line => ({
    name: line.getAttribute('data-user'),
    badges: [...byClass(line, 'chat-line__message--badges').children].map(badge => badge.getAttribute('data-badge')),
    parts: byClass(line, 'message').children,
  });

  const readTwitchLine = line => {
    const author = byClass(line, 'chat-line__username-container');
    return {
      name: byClass(author, 'chat-author__display-name').getAttribute('data-a-user'),
      badges: [...author.firstElementChild.children].map(badge => byClass(badge, 'chat-badge').alt.toLowerCase()),
      parts: line.querySelector('span[data-a-target="chat-line-message-body"]').children,
    };
  };

  // A text, or the picture of one of Twitch's own emotes.
  const readPart = part => {
    if (part.className === 'text-fragment') return byClass(part, 'bttv-emote-image')?.alt ?? part.innerText;
    if (part.classList.contains('chat-image')) return part;
    if (part.className === 'ffz--inline') return byClass(part, 'ffz-emote')?.alt ?? part.firstElementChild;
    if (part.className === 'chat-line__message--emote-button') return byClass(part, 'chat-line__message--emote');
    return '';
  };

  const emotesAddress = ${JSON.stringify(`https://${getHost('twitchStatic')}/emoticons/v2/`)};
  const idOf = emote => {
    const rest = emote.src.startsWith(emotesAddress) ? emote.src.slice(emotesAddress.length) : '';
    return emote.getAttribute('data-id') || /^(emotesv2_\w+|\d+)/.exec(rest)[0];
  };

  const readLine = line => {
    const { name, badges: badgeNames, parts } = byClass(line, 'message') ? readFFZLine(line) : readTwitchLine(line);
    if (!name) throw new Error('The line has no author');
    let text = '';
    const emotes = [];
    for (const part of [...parts].map(readPart)) {
      if (typeof part === 'string') text += part;
      else {
        emotes.push(idOf(part) + ':' + text.length + '-' + (text.length + part.alt.length - 1));
        text += part.alt;
      }
    }
    const badges = badgeNames.join('/0,') + '/0';
    return {
      tags: {
        badges,
        emotes: emotes.join('/'),
        subscriber: badges.includes('subscriber') ? '1' : '0',
        mod: badges.includes('mod') ? '1' : '0',
        'display-name': name,
        id: '',
        'user-type': '',
        color: '',
        flags: '',
      },
      crlf: text,
      prefix: name + '!' + name + '@' + name + '.tmi.twitch.tv',
      command: 'PRIVMSG',
      params: ['#' + name],
    };
  };`;

/** Gives each line of Twitch's chat a button that pins it, and the header one that unpins. */
export const chatHighlightScript = () => `{
  const log = (step, ...details) => console.log('Tarvo - ' + step, ...details);
  log('Initiating Chat Highlight Script');
  ${addStylesScript(styles)}
  ${readingLines()}

  const addPinButtons = () => {
    for (const line of document.getElementsByClassName('chat-line__message')) {
      if (line.firstElementChild?.classList.contains('live-message-separator-line__hr')) continue;
      if (byClass(line, 'tarvo-chat-highlight-icon')) continue;
      log('Adding Highlight Button');
      const button = line.appendChild(document.createElement('i'));
      button.className = 'tarvo-chat-highlight-icon';
      button.onclick = () => {
        const request = { messageToPin: readLine(line) };
        log('Sending Pin Request', request);
        quillmarchOBS.pinMessage(request);
      };
    }
  };
  addPinButtons();

  log('Adding Unpin Button');
  const unpin = document.createElement('button');
  unpin.className = 'tarvo-chat-highlight-unpin';
  unpin.textContent = ${JSON.stringify($t('Unpin Message'))};
  unpin.onclick = () => {
    log('Sending Unpin Request');
    quillmarchOBS.unpinMessage();
  };
  byClass(document, 'stream-chat-header')?.append(unpin);

  log('Initializing Observer');
  setInterval(addPinButtons, 1000);
  void quillmarchOBS.showUnpinButton(isPinned => {
    unpin.style.opacity = isPinned ? 1 : 0;
  });
}`;
