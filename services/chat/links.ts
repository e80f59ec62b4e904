import { getAddress } from 'services/hosts';
import { EmbeddedPage, isAbortedLoad } from 'shell/client/embedded-page';
import { warnOfFailure } from 'util/requests';

export function isFFZSettingsLink(address: string) {
  if (!URL.canParse(address)) return false;
  const { host, search } = new URL(address);
  const twitch = new URL(getAddress('twitchWeb')).host.replace(/^www\./, '');
  return `.${host}`.endsWith(`.${twitch}`) && search.includes('ffz-settings');
}

export const isTrovoLoginLink = (address: string) =>
  address === getAddress('trovoWeb', '/?openLogin=1');

/** The site goes on to another page when the user has logged in, which ends the window. */
export function openTrovoLogin(address: string, partition: string | undefined) {
  const page = new EmbeddedPage({ partition, isMuted: true });
  let navigations = 0;
  page.on('navigated', () => ++navigations === 2 && page.destroy());
  page.showAlone({ width: 600, height: 800 });
  page.load(address).catch(failure => {
    if (!isAbortedLoad(failure)) warnOfFailure("Trovo's login has not loaded", failure);
  });
}
