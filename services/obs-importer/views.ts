import { ViewHandler } from 'services/core';
import { getStartRecord } from 'shell/client/ipc';

export interface ObsImporterState {
  /** Windows can't look at the disk. Null while OBS Studio isn't installed. */
  configDirectory: string | null;
}

export class ObsImporterViews extends ViewHandler<ObsImporterState> {
  get OBSconfigFileDirectory() {
    return this.state.configDirectory ?? `${getStartRecord().paths.appData}/obs-studio`;
  }

  get sceneCollectionsDirectory() {
    return `${this.OBSconfigFileDirectory}/basic/scenes/`;
  }

  get profilesDirectory() {
    return `${this.OBSconfigFileDirectory}/basic/profiles`;
  }

  isOBSinstalled(): boolean {
    return this.state.configDirectory !== null;
  }
}
