import { getWholeAddress } from 'services/hosts';

const addScript = (address: string) => `
  document.head.append(Object.assign(document.createElement('script'), { src: ${JSON.stringify(address)} }));`;

/** To be run in a chat's page. BetterTTV leaves the pictures of its lazy emotes to others. */
export const enableBTTVEmotesScript = (isDarkTheme: boolean) => `{
  localStorage.setItem('bttv_clickTwitchEmotes', 'true');
  localStorage.setItem('bttv_darkenedMode', '${isDarkTheme}');
  ${addScript(getWholeAddress('betterTtvScript'))}
  const showLazyEmotes = () => {
    for (const emote of document.getElementsByClassName('lazy-emote')) {
      const address = emote.getAttribute('data-src');
      if (address && emote.src !== 'https:' + address) emote.src = address;
    }
  };
  showLazyEmotes();
  setInterval(showLazyEmotes, 1000);
}`;

export const enableFFZEmotesScript = () => addScript(getWholeAddress('frankerFaceZScript'));
