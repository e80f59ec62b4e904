import { $t } from 'services/i18n';
import type { MessageBox } from 'services/message-boxes';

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

export function relogBox({ buttons, ...notice }: RelogNotice = {}): MessageBox {
  const box = {
    message: $t(
      'Your login has expired. Please reauthenticate to continue using Quillmarch Rirevur.',
    ),
    ...notice,
  };
  return buttons ? { ...box, buttons, cancelId: 0 } : box;
}

export const lockedBox = (): MessageBox => ({
  type: 'warning',
  message: $t(
    'You are logged out, because the key that protects your login was not found. If your key ring is locked, unlock it and restart Quillmarch Rirevur. Otherwise, please log in again.',
  ),
});
