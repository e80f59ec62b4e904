import { getAddress } from 'services/hosts/addresses';
import { $t } from 'services/i18n';
import { Services } from 'views/services';
import { ImagePickerInput } from '../../common/LayoutInput';
import { Field, Fields, Heading } from '../Fields';
import { type Path, toList } from '../paths';
import { sourceSection } from '../Sidebar';
import { WidgetEditor } from '../WidgetEditor';
import { useWidgetSettings } from '../widget-settings';

const titles = (): Record<string, string | undefined> => ({
  tips: $t('Tips & Donations'),
  twitch_follows: $t('Twitch Follows'),
  twitch_bits: $t('Twitch Bits'),
  twitch_subs: $t('Twitch Subs'),
  twitch_resubs: $t('Twitch Resubs'),
  youtube_subscribers: $t('YouTube Subscriptions'),
  youtube_sponsors: $t('YouTube Memberships'),
  youtube_superchats: $t('YouTube Super Chats'),
  periscope_superhearts: $t('Periscope Super Hearts'),
  picarto_follows: $t('Picarto Follows'),
  picarto_subscriptions: $t('Picarto Subscriptions'),
  facebook_follows: $t('Facebook Follows'),
  facebook_likes: $t('Facebook Likes'),
  facebook_shares: $t('Facebook Shares'),
  facebook_stars: $t('Facebook Stars'),
  facebook_supports: $t('Facebook Supports'),
  facebook_support_gifters: $t('Facebook Support Gifters'),
  trovo_follows: $t('Trovo Follows'),
  trovo_resubs: $t('Trovo Resubs'),
  trovo_subscriptions: $t('Trovo Subs'),
});

const titleFromKey = (key: string) => titles()[key] ?? key;

/** The events whose picture the user chooses, by the primary platform. */
const mediaGalleryInputs: Record<string, string[] | undefined> = {
  twitch: ['twitch_follows'],
  youtube: ['youtube_subscribers', 'youtube_sponsors'],
};

const fontRows = ['show_text', 'font', 'text_color', 'font_size'];

function Jar() {
  const { widgetData, getMetadata, read, write } = useWidgetSettings();
  const iterableTypes = Object.keys(read<object>('types') ?? {}).filter(
    key => key !== '_id' && key !== 'priority',
  );
  const inputOptions = toList<string>(widgetData.jars).map(value => ({
    value,
    description: value,
    label: getAddress('cdn', `/static/tip-jar/jars/glass-${value}.png`),
  }));
  return (
    <>
      <ImagePickerInput
        label={$t('Jar Image')}
        options={inputOptions}
        value={read<string>('jar_type')}
        onChange={jar => write(['jar_type'], jar)}
      />
      <Heading text={$t('Enabled Events')} />
      {iterableTypes.map(key => (
        <Field
          key={key}
          field={{ type: 'checkbox', title: titleFromKey(key) }}
          path={['types', key, 'enabled']}
        />
      ))}
      <Fields
        metadata={getMetadata()}
        rows={['minimum_tips', 'minimum_bits', 'background_color']}
      />
    </>
  );
}

function Images() {
  const { read } = useWidgetSettings();
  const tiersPath = ['types', 'tips', 'tiers'];
  const events = mediaGalleryInputs[Services.UserService.views.platform?.type ?? ''] ?? [];
  const pictures: [string, Path][] = [
    ...events.map((key): [string, Path] => [titleFromKey(key), ['types', key]]),
    ...toList<{ minimum_amount: number }>(read(...tiersPath)).map(
      (tier, position): [string, Path] => [
        `${$t('Tips over')} ${tier.minimum_amount}`,
        [...tiersPath, position],
      ],
    ),
  ];
  return pictures.map(([title, path]) => (
    <Field
      key={path.join()}
      field={{ type: 'mediaGallery', title }}
      path={[...path, 'image_src']}
    />
  ));
}

export function TipJar() {
  const metadata = useWidgetSettings().getMetadata();
  const navItems = [
    { label: $t('Manage Jar'), content: <Jar /> },
    { label: $t('Font Settings'), content: <Fields metadata={metadata} rows={fontRows} /> },
    { label: $t('Images'), content: <Images /> },
    sourceSection(),
  ];
  return <WidgetEditor navItems={navItems} />;
}
