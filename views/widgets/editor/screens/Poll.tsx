import { $t } from 'services/i18n';
import type { WidgetField } from 'services/widgets/input-metadata';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { Field, Fields } from '../Fields';
import { sourceSection } from '../Sidebar';
import { WidgetEditor } from '../WidgetEditor';
import { useWidgetSettings } from '../widget-settings';

const pollRows = {
  showOnClosed: 'show_on_closed',
  backgroundPrimary: 'background_color_primary',
  backgroundSecondary: 'background_color_secondary',
  fadeTime: 'fade_time',
};
const fontRows = {
  font: 'font',
  fontPrimary: 'font_color_primary',
  fontSecondary: 'font_color_secondary',
  titleSize: 'title_font_size',
  optionSize: 'option_font_size',
  titleWeight: 'title_font_weight',
  optionWeight: 'option_font_weight',
};
const barRows = {
  thinBar: 'thin_bar',
  barBackground: 'bar_background_color',
  barColor: 'bar_color',
};

function reauth() {
  Services.OnboardingService.actions.start({ isLogin: true });
}

/** Only Twitch has polls of its own. */
function PollType({ field }: { field: WidgetField }) {
  const isTwitchAuthed = useStoreState(() => Services.UserService.views.isTwitchAuthed);
  const hasPollScopes = useStoreState(() => Services.TwitchService.state.hasPollsPermission);
  if (!isTwitchAuthed) return null;
  if (hasPollScopes) return <Field field={field} path={['poll_type']} />;
  return (
    <p>
      <button
        type="button"
        className="link"
        style={{ textAlign: 'start', textDecoration: 'underline' }}
        onClick={reauth}
      >
        {$t('You need to re-login to access Twitch chat polls')}
      </button>
    </p>
  );
}

export function Poll() {
  const metadata = useWidgetSettings().getMetadata();
  const poll = (
    <>
      <PollType field={metadata.pollType} />
      <Fields metadata={metadata} rows={pollRows} />
    </>
  );
  const navItems = [
    { label: $t('Manage Poll'), content: poll },
    { label: $t('Font Settings'), content: <Fields metadata={metadata} rows={fontRows} /> },
    { label: $t('Bar Settings'), content: <Fields metadata={metadata} rows={barRows} /> },
    sourceSection(),
  ];
  return <WidgetEditor navItems={navItems} />;
}
