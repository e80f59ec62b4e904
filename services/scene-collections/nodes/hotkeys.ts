import { Inject } from 'services/core';
import type { Hotkey, HotkeyModel, HotkeyOwner, HotkeysService } from 'services/hotkeys';
import { ArrayNode } from './node';

/** The bound hotkeys of a scene, an item or a source; without an owner, the general and marker ones. */
export class HotkeysNode extends ArrayNode<HotkeyModel, Hotkey, HotkeyOwner> {
  readonly schemaVersion = 2;

  @Inject() private hotkeysService!: HotkeysService;

  getItems(owner: HotkeyOwner): Hotkey[] {
    return this.hotkeysService.getBoundHotkeys(
      ({ sceneId, sceneItemId, sourceId }) =>
        sceneId === owner.sceneId &&
        sceneItemId === owner.sceneItemId &&
        sourceId === owner.sourceId,
    );
  }

  async saveItem(hotkey: Hotkey, owner: HotkeyOwner) {
    // The engine's number is another one after each load.
    const { hotkeyId: _, ...record } = hotkey.getModel();
    for (const key of Object.keys(owner)) delete record[key as keyof HotkeyOwner];
    return record;
  }

  async loadItem(record: HotkeyModel, owner: HotkeyOwner) {
    this.hotkeysService.addHotkey({ ...record, ...owner });
    return undefined;
  }

  override migrate(version: number) {
    if (version === 1) this.data = { items: [] };
  }
}
