import { Inject } from 'services/core';
import type { HotkeyModel, HotkeyOwner, HotkeysService } from 'services/hotkeys';
import { Node } from './node';

/** The bound hotkeys of a scene, an item or a source; without an owner, the general and marker ones. */
export class HotkeysNode extends Node<{ items: HotkeyModel[] }, HotkeyOwner> {
  readonly schemaVersion = 2;

  @Inject() private hotkeysService!: HotkeysService;

  async save(owner: HotkeyOwner) {
    this.data = { items: this.hotkeysService.recordHotkeys(owner) };
  }

  async load(owner: HotkeyOwner) {
    this.hotkeysService.addHotkeys(this.data.items, owner);
  }

  override migrate(version: number) {
    if (version === 1) this.data = { items: [] };
  }
}
