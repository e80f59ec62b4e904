import { Alert, Button, Progress } from 'antd';
import cx from 'classnames';
import { useState } from 'react';
import { SCRUB_HEIGHT } from 'services/highlighter/constants';
import { EOrientation } from 'services/highlighter/models';
import { $t } from 'services/i18n';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { IconButton } from 'views/shared/IconButton';
import { showFileDialog } from 'views/shared/inputs';
import { confirmAsync } from 'views/shared/modals';
import { useController, useOnCreate } from 'views/store';
import { countClips } from '../clips/count-clips';
import { DialogHeader } from '../clips/DialogHeader';
import { getFileName, splitPath } from '../clips/file-names';
import { formatSecondsToHMS } from '../clips/format-seconds';
import { ScrubFrame } from '../clips/ScrubFrame';
import { OrientationToggle, QualityChoice } from './ExportChoices';
import styles from './ExportFlow.module.css';
import { ExportModalCtx } from './export-controller';
import { getExportFileFromVideoName } from './export-settings';

interface ExportFlowProps {
  close: () => void;
  isExporting: boolean;
  streamId?: string;
  videoName: string;
  onVideoNameChange: (name: string) => void;
}

const thumbnailHeight = 1.32 * SCRUB_HEIGHT;

export function ExportFlow({
  close,
  isExporting,
  streamId,
  videoName,
  onVideoNameChange,
}: ExportFlowProps) {
  const controller = useController(ExportModalCtx);
  const { error, cancelRequested } = useStoreState(() => ({
    error: controller.exportInfo.error,
    cancelRequested: controller.exportInfo.cancelRequested,
  }));
  const toFile = (name: string) => getExportFileFromVideoName(name, controller.exportInfo.file);
  const [file, setFile] = useState(isExporting ? controller.exportInfo.file : toFile(videoName));
  const [orientation, setOrientation] = useState(
    controller.resumed?.orientation ?? EOrientation.HORIZONTAL,
  );
  const { clips, duration } = useOnCreate(() => ({
    clips: controller.getClips(streamId),
    duration: controller.getDuration(streamId),
  }));
  const isVertical = orientation === EOrientation.VERTICAL;

  function rename(name: string) {
    onVideoNameChange(name);
    setFile(toFile(name));
  }

  const chooseLocation = () =>
    showFileDialog({
      save: true,
      value: file,
      filters: [{ name: $t('MP4 Video File'), extensions: ['mp4'] }],
      onChange(path) {
        setFile(path);
        onVideoNameChange(splitPath(path).name);
      },
    });

  async function startExport() {
    if ((await controller.fileExists(file)) && !(await confirmOverwrite(file))) return;
    Services.UsageStatisticsService.actions.recordFeatureUsage('HighlighterExport');
    controller.setExport(file);
    controller.exportCurrentFile(streamId, orientation);
    if (streamId) controller.countAsFeedback(streamId);
  }

  return (
    <div className={styles.flow}>
      <DialogHeader title={$t('Export')} onClose={close} />
      <div inert={isExporting}>
        <input
          id="videoName"
          className={styles.name}
          aria-label={$t('Name')}
          value={videoName}
          onChange={event => rename(event.target.value)}
        />
        <div className={styles.line}>
          <span className={styles.path} title={file}>
            <bdi>{file}</bdi>
          </span>
          <IconButton icon="icon-edit" title={$t('Export Location')} onClick={chooseLocation} />
        </div>
      </div>
      <div className={styles.preview}>
        <div className={cx(styles.thumbnail, { [styles.upright]: isVertical })}>
          <ScrubFrame
            sprite={clips[0]?.scrubSprite}
            height={thumbnailHeight}
            className={cx({ [styles.blurred]: isExporting })}
          />
        </div>
        {isExporting && <ExportProgress />}
      </div>
      <div className={styles.choices} inert={isExporting}>
        <div className={styles.line}>
          <span>
            {formatSecondsToHMS(duration)} | {countClips(clips)}
          </span>
          <OrientationToggle value={orientation} emitState={setOrientation} />
        </div>
        <QualityChoice streamId={streamId} />
      </div>
      {error && (
        <Alert
          type="error"
          showIcon
          title={error}
          closable={{ onClose: controller.dismissError }}
        />
      )}
      {isExporting ? (
        <Button
          size="large"
          className="button--soft-warning"
          disabled={cancelRequested}
          onClick={controller.cancelExport}
        >
          {$t('Cancel')}
        </Button>
      ) : (
        <Button size="large" type="primary" onClick={startExport}>
          {isVertical ? $t('Export Vertical') : $t('Export Horizontal')}
        </Button>
      )}
    </div>
  );
}

function confirmOverwrite(file: string) {
  return confirmAsync({
    title: $t('Overwite File?'),
    content: $t('%{filename} already exists. Would you like to overwrite it?', {
      filename: getFileName(file),
    }),
    okText: $t('Overwrite'),
  });
}

function ExportProgress() {
  const controller = useController(ExportModalCtx);
  const { percent, cancelRequested } = useStoreState(() => {
    const { currentFrame, totalFrames, cancelRequested } = controller.exportInfo;
    return {
      percent: totalFrames && Math.round((currentFrame / totalFrames) * 100),
      cancelRequested,
    };
  });
  return (
    <div className={styles.progress}>
      <strong>{percent}%</strong>
      {cancelRequested ? $t('Canceling...') : $t('Exporting video...')}
      <Progress
        percent={percent}
        showInfo={false}
        railColor="var(--section)"
        status={cancelRequested ? 'exception' : 'normal'}
      />
    </div>
  );
}
