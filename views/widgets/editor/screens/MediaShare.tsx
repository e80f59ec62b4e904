import { Button } from 'antd';
import { $t } from 'services/i18n';
import type { WidgetField } from 'services/widgets/input-metadata';
import type { MediaBan, MediaShareService } from 'services/widgets/settings';
import { InputWrapper } from 'views/shared/inputs';
import styles from '../editor.module.css';
import { Field, Fields } from '../Fields';
import { toList } from '../paths';
import { sourceSection } from '../Sidebar';
import { WidgetEditor } from '../WidgetEditor';
import { useWidgetSettings } from '../widget-settings';

function BanList() {
  const { widgetData, getService, perform } = useWidgetSettings<MediaShareService>();
  const bans = toList<MediaBan>(widgetData.banned_media);
  if (bans.length === 0) return $t('No banned media found');
  return bans.map(({ media, media_title, action_by }) => (
    <div key={media} className={styles.row} title={$t('Banned by %{user}', { user: action_by })}>
      <span>{media_title}</span>
      <Button
        size="small"
        onClick={() => perform(() => getService().actions.return.unbanMedia(media))}
      >
        {$t('Unban')}
      </Button>
    </div>
  ));
}

const Amount = ({
  field,
  setting,
  unit,
}: {
  field: WidgetField;
  setting: string;
  unit: string;
}) => (
  <InputWrapper label={field.title} tooltip={field.tooltip}>
    <div className={styles.row}>
      <Field field={{ ...field, type: 'number', min: 0, nowrap: true }} path={[setting]} />
      {unit}
    </div>
  </InputWrapper>
);

export function MediaShare() {
  const metadata = useWidgetSettings().getMetadata();
  const media = (
    <>
      <Amount field={metadata.pricePerSecond} setting="price_per_second" unit="USD" />
      <Amount field={metadata.minAmount} setting="min_amount_to_share" unit="USD" />
      <Amount field={metadata.maxDuration} setting="max_duration" unit={$t('seconds')} />
      <Fields metadata={metadata} rows={{ buffer: 'buffer_time', security: 'security' }} />
    </>
  );
  return (
    <WidgetEditor
      navItems={[{ label: $t('Manage Media Settings'), content: media }, sourceSection()]}
      slots={[{ label: $t('Banned Media'), content: <BanList /> }]}
    />
  );
}
