import { Inject, Service } from 'services/core';
import { storage } from 'services/core/storage';
import type { NavigationService } from 'services/navigation';
import { notes } from './notes';

const lastVersionKey = 'PatchNotesVersion';

/** Shows once after an update what is new. */
export class PatchNotesService extends Service {
  @Inject() private navigationService!: NavigationService;

  notes = notes;

  showPatchNotesIfRequired(onboarded: boolean) {
    const lastVersion = storage.getItem(lastVersionKey);
    if (lastVersion === notes.version) return;
    storage.setItem(lastVersionKey, notes.version);
    // To a new user everything is new.
    if (lastVersion !== null && !onboarded) this.navigationService.navigate('PatchNotes');
  }
}
