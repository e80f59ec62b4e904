/*
 * Steps that the library installs share: checking an overlay's address, telling the user of a
 * failure and going to the editor.
 */
import { getFailureText } from 'services/api/failure-text';
import { $t } from 'services/i18n';
import { EMenuItemKey } from 'services/side-nav';
import { hostNameOf, isOnHost } from 'services/theme-library/trusted-hosts';
import { Services } from 'views/services';

/**
 * Once it returns, the compiler treats the address as a string. A caller must expect it to throw
 * for other hosts.
 */
export function requireLibraryOverlay(url: unknown): asserts url is string {
  if (isOnHost(url, 'cdn')) return;
  throw new Error(`Ignoring overlay install from untrusted host: ${hostNameOf(url)}`);
}

export function tellFailure(failure: unknown) {
  const reason = getFailureText(failure);
  console.warn(`A theme was not installed: ${reason}`);
  Services.MessageBoxesService.actions.show({
    type: 'error',
    message: `${$t('The theme could not be installed.')} ${reason}`,
  });
}

export const showStudio = () =>
  Services.NavigationService.actions.navigate('Studio', {}, EMenuItemKey.Editor);
