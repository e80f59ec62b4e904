import { App, Button } from 'antd';
import { type MouseEvent, type PointerEvent, useEffect, useState } from 'react';
import type { EditorMouseEvent } from 'services/editor';
import { $t } from 'services/i18n';
import type { CanvasDisplay } from 'services/video';
import { EditMenu } from 'views/editor/menus/edit-menu';
import { useRealmObject } from 'views/hooks/use-realm-object';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import Display from 'views/shared/Display';
import { Spinner } from 'views/shared/Spinner';
import { DualOutputControls } from './DualOutputControls';
import { forwardMoves } from './forward-moves';
import styles from './StudioEditor.module.css';

const paddingSize = 10;
const messageSeconds = 2;

const toEditorEvent = (event: MouseEvent, display: CanvasDisplay): EditorMouseEvent => {
  const { left, top } = event.currentTarget.getBoundingClientRect();
  const { pageX, pageY, altKey, ctrlKey, shiftKey, metaKey, button, buttons } = event;
  return {
    offsetX: event.clientX - left,
    offsetY: event.clientY - top,
    ...{ pageX, pageY, altKey, ctrlKey, shiftKey, metaKey, button, buttons, display },
  };
};

/** Hands the mouse to the editor service. Both canvases share the one move under way. */
function useMouseHandlers() {
  const { message } = App.useApp();
  const [forwardMove] = useState(() => {
    let messageShown = false;
    const onAnswer = (refused: boolean | undefined) => {
      if (!refused || messageShown) return;
      messageShown = true;
      message.error(
        $t('Cannot move source outside canvas in Dual Output Mode.'),
        messageSeconds,
        () => {
          messageShown = false;
        },
      );
    };
    return forwardMoves(
      (event: EditorMouseEvent) =>
        Services.EditorService.actions.return.handleMouseMove(event) as Promise<
          boolean | undefined
        >,
      onAnswer,
    );
  });

  // Without a preview nobody hears of the button's release.
  useEffect(() => () => Services.EditorService.actions.letGo(), []);

  return (display: CanvasDisplay) => {
    const { EditorService } = Services;
    const toEvent = (event: MouseEvent) => toEditorEvent(event, display);
    return {
      // A drag goes on outside of the preview.
      onPointerDown: ({ currentTarget, pointerId }: PointerEvent) =>
        currentTarget.setPointerCapture(pointerId),
      onMouseDown: (event: MouseEvent) => EditorService.actions.handleMouseDown(toEvent(event)),
      onMouseUp: async (event: MouseEvent) => {
        const menu = await EditorService.actions.return.handleMouseUp(toEvent(event));
        if (menu) new EditMenu(menu).popup({ x: event.pageX, y: event.pageY });
      },
      onMouseEnter: (event: MouseEvent) => EditorService.actions.handleMouseEnter(toEvent(event)),
      onDoubleClick: (event: MouseEvent) =>
        EditorService.actions.handleMouseDblClick(toEvent(event)),
      onMouseMove: (event: MouseEvent) => forwardMove(toEvent(event)),
      onContextMenu: (event: MouseEvent) => event.stopPropagation(),
    };
  };
}

function PerformanceModeNotice() {
  const disable = () =>
    Services.CustomizationService.actions.setSettings({ performanceMode: false });
  return (
    <div className={styles.noPreview}>
      <div className={styles.message}>
        <p>{$t('Preview is disabled in performance mode')}</p>
        <Button type="primary" onClick={disable}>
          {$t('Disable Performance Mode')}
        </Button>
      </div>
    </div>
  );
}

function Canvases({ canvases }: { canvases: CanvasDisplay[] }) {
  const { EditorService } = Services;
  const cursor = useStoreState(() => EditorService.state.cursor);
  const getMouseHandlers = useMouseHandlers();
  return canvases.map(canvas => (
    <div
      key={canvas}
      id={`${canvas}-display`}
      className={styles.display}
      style={{ cursor }}
      {...getMouseHandlers(canvas)}
    >
      <Display
        type={canvas}
        paddingSize={paddingSize}
        drawUI
        onOutputResize={region => EditorService.actions.handleOutputResize(region, canvas)}
      />
    </div>
  ));
}

/** The preview: shows the canvases and edits what lies on them with the mouse. */
export default function StudioEditor() {
  const { CustomizationService, DualOutputService } = Services;
  const { performanceMode } = useRealmObject(CustomizationService.state);
  const { dualOutputMode, isLoading, canvases } = useStoreState(() => {
    const { views } = DualOutputService;
    return {
      dualOutputMode: views.dualOutputMode,
      isLoading: views.isLoading,
      canvases: [
        ...(views.showHorizontalDisplay ? (['horizontal'] as const) : []),
        ...(views.showVerticalDisplay ? (['vertical'] as const) : []),
      ],
    };
  });

  if (performanceMode) return <PerformanceModeNotice />;
  return (
    <div className={styles.editor}>
      {dualOutputMode && <DualOutputControls canvases={canvases} />}
      <div className={styles.displays}>
        {isLoading ? <Spinner visible /> : <Canvases canvases={canvases} />}
      </div>
    </div>
  );
}
