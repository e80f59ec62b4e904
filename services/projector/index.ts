import { Inject, Service } from 'services/core';
import { $t } from 'services/i18n';
import type { SourcesService } from 'services/sources';
import type { WindowsService } from 'services/windows';

export interface Projection {
  /** A source or a scene; without one, the output. */
  sourceId?: string;
  /** 0 the canvas itself, 1 what is streamed, 2 what is recorded. */
  renderingMode: number;
}

interface OpenProjector extends Projection {
  /** While it fills a display. */
  filled?: { output: string; bringBack(): void };
}

/** Opens windows that show one picture and nothing else, also on the whole of a display. */
export class ProjectorService extends Service {
  @Inject() private sourcesService!: SourcesService;
  @Inject() private windowsService!: WindowsService;

  /** By the ids of their windows. */
  private projectors = new Map<string, OpenProjector>();

  override init() {
    this.windowsService.windowDestroyed.subscribe(windowId => this.projectors.delete(windowId));
    this.windowsService.displaysChanged.subscribe(displays => {
      const isThere = (wanted: string) => displays.some(({ output }) => output === wanted);
      // It would cover the studio.
      for (const [windowId, { filled }] of this.projectors) {
        if (filled && !isThere(filled.output)) this.leaveFullScreen(windowId);
      }
    });
    this.sourcesService.sourceRemoved.subscribe(removed => {
      for (const [windowId, { sourceId }] of this.projectors) {
        if (sourceId === removed.sourceId) void this.windowsService.closeOneOffWindow(windowId);
      }
    });
  }

  /** Of a source or a scene; without one, of the output. Answers the id of the window. */
  createProjector(renderingMode: number, sourceId?: string): string {
    const source = this.sourcesService.views.getSource(sourceId ?? '');
    const windowId = this.windowsService.createOneOffWindow({
      componentName: 'Projector',
      title: source ? $t('Projector: ') + source.name : $t('Projector: Output'),
      queryParams: { sourceId, renderingMode },
      size: { width: 640, height: 430, minWidth: 320, minHeight: 200 },
    });
    this.projectors.set(windowId, { sourceId, renderingMode });
    return windowId;
  }

  enterFullScreen(windowId: string, displayId: number) {
    const projector = this.projectors.get(windowId);
    const display = this.windowsService.getDisplays().find(({ id }) => id === displayId);
    if (!projector || !display || projector.filled) return;
    const bringBack = this.windowsService.fillDisplay(windowId, display.bounds);
    projector.filled = { output: display.output, bringBack };
  }

  /** Back to the place and size that it had before. */
  leaveFullScreen(windowId: string) {
    const projector = this.projectors.get(windowId);
    projector?.filled?.bringBack();
    delete projector?.filled;
  }
}
