import { $t } from 'services/i18n';
import { convertKeys, toWholeSeconds } from 'services/widgets/settings/units';
import { metadata } from 'views/shared/inputs';
import { type Settings, WidgetModule } from '../window/widget-module';
import { checkboxGroup, type Fields } from './DescribedSettings';

const themes = [
  { label: 'Clean', value: 'clean' },
  { label: 'Boxed', value: 'boxed' },
  { label: 'Twitch', value: 'twitch' },
  { label: 'Old School', value: 'oldschool' },
  { label: 'Chunky', value: 'chunky' },
];

export class ChatBoxModule extends WidgetModule {
  get meta(): Fields {
    return {
      theme: metadata.list({ label: $t('Theme'), options: themes }),
      always_show_messages: metadata.switch({ label: $t('Always Show Messages') }),
      message_hide_delay: metadata.seconds({ label: $t('Hide Delay'), min: 0, max: 200_000 }),
      message_show_delay: metadata.seconds({ label: $t('Chat Delay'), min: 0, max: 6000 }),
      disable_message_animations: metadata.switch({ label: $t('Disable Message Animations') }),
      show_platform_icons: metadata.switch({ label: $t('Show Platform Icons') }),
      show_badges: checkboxGroup($t('Badges'), {
        show_moderator_icons: $t('Show Moderator Badges'),
        show_subscriber_icons: $t('Show Subscriber Badges'),
        show_turbo_icons: $t('Show Turbo Badges'),
        show_premium_icons: $t('Show Twitch Prime Badges'),
        show_bits_icons: $t('Show Bits Badges'),
        show_coin_icons: $t('Show Top Coin Holder Badges'),
      }),
      show_emotes: checkboxGroup($t('Extra Emotes'), {
        show_bttv_emotes: $t('Enable BetterTTV Emotes'),
        show_franker_emotes: $t('Enable FrankerFaceZ Emotes'),
        show_7tv_emotes: $t('Enable 7TV Emotes'),
      }),
      text_color: metadata.color({
        label: $t('Text Color'),
        tooltip: $t('A hex code for the base text color.'),
      }),
      text_size: metadata.fontSize({ label: $t('Font Size'), min: 12, max: 80 }),
      background_color: metadata.color({
        label: $t('Background Color'),
        tooltip: $t(
          'A hex code for the widget background. This is for preview purposes only. It will not be shown in your stream.',
        ),
      }),
      hide_characters: checkboxGroup($t('Hide Characters'), {
        hide_common_chat_bots: $t('Hide Common Chat Bots'),
        hide_commands: $t('Hide commands starting with `!`'),
      }),
      muted_chatters: metadata.textarea({ label: $t('Muted Chatters') }),
      ...(this.config.useNewWidgetAPI && {
        alert_enabled: metadata.switch({
          label: $t('Chat Notifications'),
          tooltip: $t('Trigger a sound to notify you when there is new chat activity'),
        }),
      }),
    };
  }

  protected override patchBeforeSend(settings: Settings) {
    const delays = ['message_hide_delay', 'message_show_delay'];
    return super.patchBeforeSend(convertKeys(settings, delays, toWholeSeconds));
  }
}
