import {
  clientIdNames,
  defaultTable,
  type HostName,
  hostNames,
  ingestNames,
} from 'services/hosts/table';
import { isPlaceholder } from 'util/host-names';

/** Nobody listens there. */
const deadHost = '127.0.0.1:1025';

/** The platforms know the studio by these, not by the ids that it has built in. */
export const clientIdOf = (name: (typeof clientIdNames)[number]) => `stand-in-${name}`;

/** What the storage of support archives lets in. */
export const supportAccess = {
  supportRegion: 'test-north-1',
  supportBucket: 'support-archives',
  supportKeyId: 'STANDINKEYID00000001',
  supportSecret: 'stand-in/secret+of+the+support+storage00',
};

/** As at the real ones, the key follows these without a slash of its own. */
const ingestsWithSlash = ['facebookIngest', 'trovoIngest'];

/** Leads a studio to a host for each name, and to an ingest server for each platform. */
export const leadTo = (hostOf: (name: string) => string, ingestOf: (name: string) => string) => ({
  TARVO_HOSTS: JSON.stringify(
    Object.fromEntries([
      ...hostNames.map(name => [name, hostOf(name)]),
      ...ingestNames.map(name => [
        name,
        ingestOf(name) + (ingestsWithSlash.includes(name) ? '/' : ''),
      ]),
      ...clientIdNames.map(name => [name, clientIdOf(name)]),
      ['updatePublicKey', ''],
      ['rolloutOverrideCode', ''],
      ['supportHost', hostOf('supportHost')],
      ...Object.entries(supportAccess),
      ['betterTtvScript', `http://${hostOf('twitchWeb')}/extensions/bttv.js`],
      ['frankerFaceZScript', `http://${hostOf('twitchWeb')}/extensions/ffz.js`],
      ['youtubePlaylist', `http://${hostOf('quillmarch')}/content-hub/films`],
      ['outageFile', `http://${hostOf('outageFile')}/outage-notification.json`],
      ...['errorReportDsn', 'crashReportUrl', 'crashReportPreviewUrl'].map(name => [name, '']),
    ]),
  ),
});

export const deadIngestOf = (name: string) => `rtmp://${deadHost}/${name}`;

/** The studio of a user without a network. */
export const noHosts = leadTo(() => deadHost, deadIngestOf);

/** The same in a copy for which nobody has set the maker's hosts. */
export const noService = leadTo(name => {
  const host = defaultTable[name as HostName] ?? '';
  return isPlaceholder(host) ? host : deadHost;
}, deadIngestOf);
