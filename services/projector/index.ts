import { Inject, Service } from 'services/core';
import { $t } from 'services/i18n';
import type { SourcesService } from 'services/sources';
import type { WindowsService } from 'services/windows';

/** Opens windows that show one picture and nothing else. Their view, "Projector", isn't there yet. */
export class ProjectorService extends Service {
  @Inject() private sourcesService!: SourcesService;
  @Inject() private windowsService!: WindowsService;

  /** Of a source or a scene; without one, of the output. */
  createProjector(renderingMode: number, sourceId?: string) {
    const source = this.sourcesService.views.getSource(sourceId ?? '');
    this.windowsService.createOneOffWindow({
      componentName: 'Projector',
      title: source ? $t('Projector: ') + source.name : $t('Projector: Output'),
      queryParams: { sourceId, renderingMode },
      size: { width: 640, height: 400 },
    });
  }
}
