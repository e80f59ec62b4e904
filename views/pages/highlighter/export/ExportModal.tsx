import { useEffect, useState } from 'react';
import { useStoreState } from 'views/hooks/use-store-state';
import { useController, useOnCreate } from 'views/store';
import { splitPath } from '../clips/file-names';
import { PlatformSelect } from '../publish/PlatformSelect';
import { isUploading } from '../publish/uploads';
import { ExportFlow } from './ExportFlow';
import { ExportController, ExportModalCtx } from './export-controller';

interface ExportModalProps {
  close: () => void;
  streamId?: string;
}

/** Makes one video of the enabled clips, and then offers to publish it. */
export function ExportModalProvider(props: ExportModalProps) {
  const controller = useOnCreate(() => new ExportController());
  return (
    <ExportModalCtx value={controller}>
      <ExportModal close={props.close} streamId={(controller.resumed ?? props).streamId} />
    </ExportModalCtx>
  );
}

function ExportModal({ close, streamId }: ExportModalProps) {
  const controller = useController(ExportModalCtx);
  const { isExporting, isExported, hasUploads } = useStoreState(() => {
    const { exporting, exported, error } = controller.exportInfo;
    return {
      isExporting: exporting,
      isExported: exported && !exporting && !error,
      hasUploads: controller.service.views.uploadInfo.some(one => one.uploading || one.videoId),
    };
  });
  const [videoName, setVideoName] = useState(
    controller.resumed
      ? splitPath(controller.exportInfo.file).name
      : `${controller.getStreamTitle(streamId)} - highlights`,
  );

  // A replay that is saved meanwhile outdates the export, and must not take an upload out of sight.
  const [wasPublishing, setWasPublishing] = useState(isUploading);
  const isPublishing = isExported || (wasPublishing && hasUploads);
  if (isPublishing !== wasPublishing) setWasPublishing(isPublishing);

  useEffect(
    () => () => {
      controller.dismissError();
      if (!isUploading()) controller.resetExportedState();
    },
    [controller],
  );

  return isPublishing ? (
    <PlatformSelect {...{ videoName, streamId }} onClose={close} />
  ) : (
    <ExportFlow {...{ close, isExporting, streamId, videoName }} onVideoNameChange={setVideoName} />
  );
}
