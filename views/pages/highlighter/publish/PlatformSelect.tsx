import { Button, Collapse } from 'antd';
import { type CSSProperties, useEffect } from 'react';
import { EUploadPlatform } from 'services/highlighter/models';
import { $t } from 'services/i18n';
import { $i } from 'services/utils';
import { showInFileManager } from 'shell/client/files';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { Scrollable } from 'views/shared/Scrollable';
import { useController, useOnCreate } from 'views/store';
import { getCombinedClipsDuration } from '../ai-selection/clip-order';
import { countClips } from '../clips/count-clips';
import { DialogHeader } from '../clips/DialogHeader';
import { formatSecondsToHMS } from '../clips/format-seconds';
import { VideoPlayer } from '../clips/VideoPlayer';
import { ExportModalCtx } from '../export/export-controller';
import styles from './Publish.module.css';
import { StorageUpload } from './StorageUpload';
import { isUploading, useIsOtherUploading, useUpload } from './uploads';
import { YoutubeUpload } from './YoutubeUpload';

interface Product {
  name: string;
  platform: EUploadPlatform;
  icon: string;
  colorRGB: string;
  description: string;
}

const getProducts = (): Product[] => [
  {
    name: 'Vandle',
    platform: EUploadPlatform.VANDLE,
    icon: $i('images/products/vandle.svg'),
    colorRGB: '255, 80, 164',
    description: $t('Manually create vertical version for social media'),
  },
  {
    name: 'Carvel',
    platform: EUploadPlatform.CARVEL,
    icon: $i('images/products/carvel.svg'),
    colorRGB: '255, 81, 81',
    description: $t('Full fletched video editing, collaboration and more'),
  },
  {
    name: 'Brisko',
    platform: EUploadPlatform.BRISKO,
    icon: $i('images/products/brisko.svg'),
    colorRGB: '94, 229, 124',
    description: $t('Subtitles, transcripts, translations and more'),
  },
];

interface PlatformSelectProps {
  onClose: () => void;
  videoName: string;
  streamId?: string;
}

/** The exported video, and where it can go: without the maker's service it only lies in its folder. */
export function PlatformSelect({ onClose, videoName, streamId }: PlatformSelectProps) {
  const controller = useController(ExportModalCtx);
  const clips = useStoreState(() => controller.exportInfo.clips);
  // An upload that outlasts the page keeps its record, for the user's return.
  useEffect(
    () => () => {
      if (!isUploading()) controller.service.actions.clearUpload();
    },
    [controller],
  );

  const hasUploads = useStoreState(() => !Services.UserService.views.hasNoService);
  const showFile = () => showInFileManager(controller.exportInfo.file);
  const youtube = <YoutubeUpload defaultTitle={videoName} streamId={streamId} />;
  return (
    <div className={styles.publish}>
      <DialogHeader
        title={hasUploads ? $t('Publish to') : $t('Your video is ready')}
        onClose={onClose}
      />
      <button type="button" className={styles.summary} onClick={showFile}>
        <strong>{videoName}</strong>
        {formatSecondsToHMS(getCombinedClipsDuration(clips))} | {countClips(clips)}
      </button>
      <div className={styles.columns}>
        <VideoPreview />
        {hasUploads && (
          <Scrollable>
            <Collapse
              defaultActiveKey="youtube"
              items={[{ key: 'youtube', label: 'Youtube', children: youtube }]}
            />
          </Scrollable>
        )}
      </div>
      <div className={styles.products}>
        <Button
          className={styles.location}
          icon={<i className="icon-pop-out-2" aria-hidden />}
          onClick={showFile}
        >
          {$t('Open file location')}
        </Button>
        {hasUploads &&
          getProducts().map(product => <BottomRowButton key={product.name} {...product} />)}
      </div>
    </div>
  );
}

function VideoPreview() {
  const address = useOnCreate(() => {
    const { views } = Services.HighlighterService;
    return views.getCacheBustingUrl(views.exportInfo.file);
  });
  return (
    <div className={styles.videoPanel}>
      <VideoPlayer className={styles.video} src={address} controls controlsList="nodownload" />
    </div>
  );
}

function BottomRowButton({ name, platform, icon, colorRGB, description }: Product) {
  const upload = useUpload(platform);
  return (
    <section
      className={styles.product}
      style={{ '--color-rgb': colorRGB } as CSSProperties}
      aria-label={name}
      inert={useIsOtherUploading(platform)}
    >
      <h3>
        <img src={icon} alt="" width={24} height={24} />
        {name}
      </h3>
      {!upload?.uploading && <p>{description}</p>}
      <StorageUpload platform={platform} />
    </section>
  );
}
