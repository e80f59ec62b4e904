import { $t } from 'services/i18n';
import { Fields } from '../Fields';
import { sourceSection } from '../Sidebar';
import { WidgetEditor } from '../WidgetEditor';
import { useWidgetSettings } from '../widget-settings';

/** A message and its sender's name have the same four inputs. */
const rowsOf = (part: string) => ({
  [`${part}FontSize`]: `${part}_font_size`,
  [`${part}FontWeight`]: `${part}_font_weight`,
  [`${part}TextColor`]: `${part}_text_color`,
  [`${part}BackgroundColor`]: `${part}_background_color`,
});

export function ChatHighlight() {
  const metadata = useWidgetSettings().getMetadata();
  const highlight = (
    <>
      <p>
        {$t(
          'Use this widget by hovering over the right side of a chat message to see a thumbtack icon. Clicking the icon will pin the message to the widget for its duration, or until you click the unpin button.',
        )}
      </p>
      <Fields
        metadata={metadata}
        rows={{ duration: 'highlight_duration', fontFamily: 'font_family' }}
      />
    </>
  );
  const navItems = [
    { label: $t('Highlight Settings'), content: highlight },
    {
      label: $t('Message Settings'),
      content: <Fields metadata={metadata} rows={rowsOf('message')} />,
    },
    { label: $t('Name Settings'), content: <Fields metadata={metadata} rows={rowsOf('name')} /> },
    sourceSection(),
  ];
  return <WidgetEditor navItems={navItems} />;
}
