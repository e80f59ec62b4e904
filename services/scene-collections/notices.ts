import { Inject } from 'services/core';
import { $t } from 'services/i18n';
import type { MessageBox, MessageBoxesService } from 'services/message-boxes';

const unsupportedTitle = 'Unsupported Sources';

/** What the user is told about collections. Nothing waits for them: at the start no window shows one yet. */
export class Notices {
  @Inject() private messageBoxesService!: MessageBoxesService;

  private openBoxes = 0;

  get isOpen(): boolean {
    return this.openBoxes > 0;
  }

  loadFailed() {
    if (this.isOpen) return;
    this.show({
      message: $t('Failed to load scene collection.  A new one will be created instead.'),
    });
  }

  backupRestored(name: string) {
    this.show({
      type: 'warning',
      message: $t(
        'The file of "%{name}" was damaged or missing, so its backup was loaded. Your latest changes may be gone.',
        { name },
      ),
    });
  }

  wasSplit(name: string, ownName: string) {
    this.show({
      type: 'info',
      message: $t(
        '"%{name}" was edited on another computer and on this one. Both are kept: yours is now called "%{ownName}".',
        { name, ownName },
      ),
    });
  }

  saveFailed(reason: string) {
    this.show({
      type: 'error',
      message: $t(
        'Your scenes could not be saved. The last saved version is unharmed. Please check that the disk has free space.\n\n%{reason}',
        { reason },
      ),
    });
  }

  unsupportedSources() {
    console.error('Error during sources creation when loading scene collection: unsupported types');
    this.show({
      type: 'warning',
      title: unsupportedTitle,
      message: $t('One or more scene items were removed because they are not supported'),
    });
  }

  missingInputs(inputs: string[]) {
    this.show({
      type: 'warning',
      title: unsupportedTitle,
      message: $t(
        'Scene items were removed because there was an error loading them: %{inputs}.\n\nPlease accept or reject permissions to view the Quillmarch Editor panel',
        { inputs: inputs.join(', ') },
      ),
    });
  }

  private show(box: MessageBox) {
    this.openBoxes++;
    void this.messageBoxesService.show(box).finally(() => this.openBoxes--);
  }
}
