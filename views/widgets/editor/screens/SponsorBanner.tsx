import { Button } from 'antd';
import { $t } from 'services/i18n';
import { IconButton } from 'views/shared/IconButton';
import { ImageLayoutInput } from '../../common/LayoutInput';
import styles from '../editor.module.css';
import { Field, Fields } from '../Fields';
import { toList } from '../paths';
import { sourceSection } from '../Sidebar';
import { WidgetEditor } from '../WidgetEditor';
import { useWidgetSettings } from '../widget-settings';

const visualRows = [
  ...['hide_duration', 'show_duration', 'banner_width', 'banner_height'],
  ...['show_animation', 'background_transparent', 'background_color'],
];

/** Pictures that take turns in one place. */
function ImageSet({ setting }: { setting: string }) {
  const { read, write } = useWidgetSettings();
  const images = toList<object>(read(setting));
  const title = `${$t('Image Duration')} (${$t('Seconds')})`;
  return (
    <>
      <Button block onClick={() => write([setting], [...images, { href: '', duration: 10 }])}>
        {$t('Add Image')}
      </Button>
      {images.length === 0 && <p className={styles.card}>{$t('No Image')}</p>}
      {images.map((_, position) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a picture has nothing but its place
        <div key={position} className={styles.card}>
          <div className={styles.row}>
            <span>{`${$t('Image')} ${position + 1}`}</span>
            <IconButton
              icon="icon-close"
              title={$t('Remove')}
              style={{ color: 'var(--warning)' }}
              onClick={() => write([setting], images.toSpliced(position, 1))}
            />
          </div>
          <Field
            field={{ type: 'mediaGallery', title: $t('Image'), nolabel: true }}
            path={[setting, position, 'href']}
          />
          <Field
            field={{ type: 'number', title, min: 1, isInteger: true }}
            path={[setting, position, 'duration']}
          />
        </div>
      ))}
    </>
  );
}

export function SponsorBanner() {
  const { getMetadata, read, write } = useWidgetSettings();
  const metadata = getMetadata();
  const isDouble = read('placement_options') === 'double';
  const visual = (
    <>
      <Fields metadata={metadata} rows={['placement_options']} />
      {isDouble && (
        <ImageLayoutInput
          label={$t('Image Layout')}
          value={read<string>('layout')}
          onChange={layout => write(['layout'], layout)}
        />
      )}
      <Fields metadata={metadata} rows={visualRows} />
    </>
  );
  const sets = (isDouble ? [1, 2] : [1]).map(number => ({
    label: $t('Image Set ') + number,
    content: <ImageSet setting={`images_${number}`} />,
  }));
  return (
    <WidgetEditor
      navItems={[...sets, { label: $t('Visual Settings'), content: visual }, sourceSection()]}
    />
  );
}
