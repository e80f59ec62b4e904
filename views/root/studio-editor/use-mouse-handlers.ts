import { App } from 'antd';
import { type MouseEvent, type PointerEvent, useEffect, useState } from 'react';
import type { EditorMouseEvent } from 'services/editor';
import { $t } from 'services/i18n';
import type { CanvasDisplay } from 'services/video';
import { EditMenu } from 'views/editor/menus/edit-menu';
import { Services } from 'views/services';
import { forwardMoves } from './forward-moves';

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
export function useMouseHandlers() {
  const { message } = App.useApp();
  const [moves] = useState(() => {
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

  useEffect(() => {
    const onKeyDown = ({ key }: KeyboardEvent) => {
      if (key === 'Escape') Services.EditorService.actions.cancel();
    };
    window.addEventListener('keydown', onKeyDown);
    return () => {
      window.removeEventListener('keydown', onKeyDown);
      // Without a preview nobody hears of the button's release.
      Services.EditorService.actions.letGo();
    };
  }, []);

  return (display: CanvasDisplay) => {
    const { EditorService } = Services;
    const toEvent = (event: MouseEvent) => toEditorEvent(event, display);
    return {
      // A drag goes on outside of the preview.
      onPointerDown: ({ currentTarget, pointerId }: PointerEvent) =>
        currentTarget.setPointerCapture(pointerId),
      onMouseDown: (event: MouseEvent) => {
        moves.forget();
        EditorService.actions.handleMouseDown(toEvent(event));
      },
      onMouseUp: async (event: MouseEvent) => {
        moves.forget();
        const menu = await EditorService.actions.return.handleMouseUp(toEvent(event));
        if (menu) new EditMenu(menu).popup({ x: event.pageX, y: event.pageY });
      },
      onMouseEnter: (event: MouseEvent) => EditorService.actions.handleMouseEnter(toEvent(event)),
      onDoubleClick: (event: MouseEvent) =>
        EditorService.actions.handleMouseDblClick(toEvent(event)),
      onMouseMove: (event: MouseEvent) => moves.forward(toEvent(event)),
      onContextMenu: (event: MouseEvent) => event.stopPropagation(),
    };
  };
}
