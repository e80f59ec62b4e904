import { getAddress } from 'services/hosts/addresses';
import { $t } from 'services/i18n';
import { type MessageBox, showMessageBox } from 'services/message-boxes';
import { openExternal } from 'shell/client/external';

/** What the box before a new login says in place of its usual words. */
export type RelogNotice = Partial<Pick<MessageBox, 'type' | 'title' | 'message' | 'buttons'>>;

export const twitchNotice = (isScopeMissing: boolean): RelogNotice => ({
  type: 'warning',
  title: $t('Twitch Error'),
  message: isScopeMissing
    ? $t(
        'Quillmarch requires additional permissions from your Twitch account. Please log in with Twitch to continue.',
      )
    : $t('Your Twitch access token has expired. Please log in with Twitch to continue.'),
  buttons: [$t('Refresh Login')],
});

/** `refusal` is what Twitch itself says of the steps that are left. */
export async function explainTwitchRefusal(refusal: string) {
  const answer = await showMessageBox({
    windowId: 'main',
    type: 'error',
    title: $t('Twitch Authentication Error'),
    message: refusal
      ? $t('Twitch does not let you stream yet. It says: "%{refusal}"', { refusal })
      : $t(
          'Twitch requires two factor authentication to be enabled on your account in order to stream to Twitch. Please enable two factor authentication and try again.',
        ),
    buttons: [
      refusal ? $t('Open the Security Settings of Twitch') : $t('Enable Two Factor Authentication'),
      $t('Dismiss'),
    ],
    cancelId: 1,
  });
  if (answer === 0) openExternal(getAddress('twitchWeb', '/settings/security'));
}

export function relogBox({ buttons, ...notice }: RelogNotice = {}): MessageBox {
  const box = {
    message: $t(
      'Your login has expired. Please reauthenticate to continue using Quillmarch Rirevur.',
    ),
    ...notice,
  };
  return buttons ? { ...box, buttons, cancelId: 0 } : box;
}

export function lockedBox(hasLockedDestinations: boolean): MessageBox {
  const login = $t(
    'You are logged out, because the key that protects your login was not found. If your key ring is locked, unlock it and restart Quillmarch Rirevur. Otherwise, please log in again.',
  );
  const destinations = $t(
    'The same key protects the stream keys of your own destinations. They are off until it is found, or until you enter their stream keys again.',
  );
  return {
    type: 'warning',
    message: hasLockedDestinations ? `${login}\n\n${destinations}` : login,
  };
}
