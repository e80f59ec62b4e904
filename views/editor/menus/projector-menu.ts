import { $t } from 'services/i18n';
import { Services } from 'views/services';
import { Menu } from 'views/shared/menus/menu';
import { getGlobalSelection } from './selection-actions';

/** The engine's codes. */
const Rendering = { main: 0, stream: 1, recording: 2 };

export class ProjectorMenu extends Menu {
  constructor() {
    super();
    const { ProjectorService, StreamingService } = Services;
    const add = (label: string, mode: number, sourceId?: string) =>
      this.append({ label, click: () => ProjectorService.actions.createProjector(mode, sourceId) });

    add($t('Create Output Projector'), Rendering.main);
    if (StreamingService.state.selectiveRecording) {
      add($t('Create Stream Output Projector'), Rendering.stream);
      add($t('Create Recording Output Projector'), Rendering.recording);
    }
    const [source, ...others] = getGlobalSelection().getSources();
    if (source?.video && others.length === 0) {
      add($t('Create Source Projector'), Rendering.main, source.sourceId);
    }
  }
}
