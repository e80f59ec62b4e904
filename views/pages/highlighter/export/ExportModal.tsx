import { useEffect, useState } from 'react';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { useController, useOnCreate } from 'views/store';
import { splitPath } from '../clips/file-names';
import { PlatformSelect } from '../publish/PlatformSelect';
import { isUploading } from '../publish/uploads';
import { ExportFlow } from './ExportFlow';
import { ExportController, ExportModalCtx } from './export-controller';
import { proposeName } from './export-settings';

interface ExportModalProps {
  close: () => void;
  streamId?: string;
}

/** Makes one video of the enabled clips, and then offers to publish it. */
export function ExportModalProvider(props: ExportModalProps) {
  const controller = useOnCreate(() => new ExportController(props.streamId));
  return (
    <ExportModalCtx value={controller}>
      <ExportModal close={props.close} streamId={(controller.resumed ?? props).streamId} />
    </ExportModalCtx>
  );
}

function ExportModal({ close, streamId }: ExportModalProps) {
  const controller = useController(ExportModalCtx);
  const { exporting, exported } = useStoreState(() => ({
    exporting: controller.exportInfo.exporting,
    exported: controller.exportInfo.exported,
  }));
  const [videoName, setVideoName] = useState(
    controller.resumed
      ? splitPath(controller.exportInfo.file).name
      : proposeName(controller.getStreamTitle(streamId)),
  );

  // The reel of an earlier opening can be outdated. One of this opening stays, whatever changes meanwhile.
  const [isOurs, setOurs] = useState(controller.isResuming);
  if (exporting && !isOurs) setOurs(true);

  useEffect(
    () => () => {
      controller.dismissError();
      // Who leaves for another page, as to connect YouTube, comes back to the finished reel.
      const isClosed = Services.NavigationService.state.currentPage === 'Highlighter';
      if (isClosed && !isUploading()) controller.resetExportedState();
    },
    [controller],
  );

  return isOurs && exported ? (
    <PlatformSelect {...{ videoName, streamId }} onClose={close} />
  ) : (
    <ExportFlow
      {...{ close, streamId, videoName }}
      isExporting={exporting}
      onVideoNameChange={setVideoName}
    />
  );
}
