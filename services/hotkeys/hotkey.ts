import { ServiceHelper } from 'services/core';
import { FromRecord } from 'services/core/from-record';
import type { CanvasDisplay } from 'services/video/canvas-display';
import { getDefined } from 'util/defined';
import { getActionFromName, type HotkeyAction } from './actions';
import { getHotkeyHash, type HotkeyModel, type HotkeyType, type KeyBinding } from './records';

interface HandledAction extends HotkeyAction {
  downHandler(): void;
  upHandler?(): void;
}

/**
 * One action for one scene, item or source, bound or not. A large collection has thousands, so it
 * works nothing out before it is asked.
 */
@ServiceHelper('HotkeysService')
export class Hotkey {
  @FromRecord('hotkeyModel') readonly actionName!: string;
  @FromRecord('hotkeyModel') readonly bindings!: KeyBinding[];
  @FromRecord('hotkeyModel') readonly sceneId?: string;
  @FromRecord('hotkeyModel') readonly sourceId?: string;
  @FromRecord('hotkeyModel') readonly sceneItemId?: string;
  @FromRecord('hotkeyModel') readonly isMarker?: boolean;
  @FromRecord('hotkeyModel') readonly hotkeyId?: number;
  @FromRecord('hotkeyModel') readonly display?: CanvasDisplay;

  constructor(readonly hotkeyModel: HotkeyModel) {}

  isDestroyed() {
    return false;
  }

  getModel(): HotkeyModel {
    return { ...this.hotkeyModel };
  }

  equals(other: HotkeyModel): boolean {
    return getHotkeyHash(this.hotkeyModel) === getHotkeyHash(other);
  }

  get type(): HotkeyType {
    if (this.sourceId) return 'SOURCE';
    if (this.sceneItemId) return 'SCENE_ITEM';
    if (this.sceneId) return 'SCENE';
    return this.isMarker ? 'MARKER' : 'GENERAL';
  }

  get description(): string {
    return this.action.description(this.entityId);
  }

  get shouldApply(): boolean {
    return this.action.shouldApply?.(this.entityId) ?? true;
  }

  get isOffAir(): boolean {
    return this.action.isOffAir?.(this.entityId) ?? false;
  }

  get action(): HandledAction {
    const { entityId } = this;
    const action = getDefined(getActionFromName(this.actionName));
    // Every action of a key asks before the first one acts: so "Mute" and "Unmute" on one key toggle.
    const createHandler = (act: HotkeyAction['down']) => () => {
      if (this.shouldApply && !action.isActive?.(entityId)) setImmediate(() => act(entityId));
    };
    return {
      ...action,
      downHandler: createHandler(action.down),
      upHandler: action.up && createHandler(action.up),
    };
  }

  private get entityId(): string {
    return this.sourceId ?? this.sceneId ?? this.sceneItemId ?? 'NO_ENTITY';
  }
}
