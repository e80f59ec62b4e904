import { Services } from 'views/services';
import { injectState } from 'views/store';

/** The import from the program that the user has chosen. */
export class ObsImportModule {
  state = injectState({
    profiles: [] as string[],
    selectedProfile: '' as string | null,
    importing: false,
    percent: 0,
    /** The settings lead here without looking for the program. */
    isAnythingFound: true,
  });

  init() {
    const { ObsImporterService, TwitchStudioImporterService } = Services;
    if (!this.isObs) {
      this.state.setIsAnythingFound(TwitchStudioImporterService.views.isTwitchStudioInstalled());
      return;
    }
    const profiles = listOrNothing(() => ObsImporterService.getProfiles());
    const collections = listOrNothing(() => ObsImporterService.getSceneCollections());
    this.state.update({
      profiles,
      selectedProfile: profiles.at(0) ?? null,
      isAnythingFound: profiles.length + collections.length > 0,
    });
  }

  get isObs() {
    return Services.OnboardingService.state.importedFrom === 'obs';
  }

  get importService(): { actions: { return: { load(profile: string | null): Promise<void> } } } {
    return this.isObs ? Services.ObsImporterService : Services.TwitchStudioImporterService;
  }

  /** Without a profile the scenes come alone. */
  async startImport() {
    if (this.state.importing) return;
    this.state.setImporting(true);
    try {
      await this.importService.actions.return.load(this.state.selectedProfile);
    } finally {
      this.state.setImporting(false);
    }
  }
}

function listOrNothing<Entry>(list: () => Entry[]): Entry[] {
  try {
    return list();
  } catch (error) {
    console.warn('A folder of OBS Studio could not be read:', error);
    return [];
  }
}
