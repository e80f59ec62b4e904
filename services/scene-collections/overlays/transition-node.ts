import type { Settings } from 'obs-api';
import { Inject } from 'services/core';
import { $t } from 'services/i18n';
import type { ETransitionType, TransitionsService } from 'services/transitions';
import { Node } from '../nodes/node';
import {
  type AssetsContext,
  findAsset,
  hasAsset,
  isNetworkAddress,
  saveAsset,
  withoutLocalFiles,
} from './assets';

interface TransitionData {
  type?: ETransitionType;
  duration?: number;
  settings?: Settings;
  /** The video of a stinger. */
  filename?: string;
}

/** The default transition. */
export class TransitionNode extends Node<TransitionData, AssetsContext> {
  readonly schemaVersion = 1;

  @Inject('TransitionsService') private service!: TransitionsService;

  async save(context: AssetsContext) {
    this.data = {};
    const transition = this.service.getDefaultTransition();
    if (!transition) return;
    const { id, type, duration } = transition;
    const settings = this.service.getSettings(id);
    const filename = await saveAsset(!isNetworkAddress(settings.path) && settings.path, context);
    this.data = { type, duration, settings: withoutLocalFiles(settings), filename };
  }

  async load(context: AssetsContext) {
    const { type, filename } = this.data;
    if (!type) return;
    const duration = Number.isFinite(this.data.duration) ? this.data.duration : undefined;
    const settings = withoutLocalFiles(this.data.settings);
    const name = $t('Global Transition');
    if (filename && hasAsset(filename, context)) settings.path = findAsset(filename, context);
    else if (filename) context.missing?.add(name);
    const { id } = this.service.createTransition(type, name, { settings, duration });
    this.service.setDefaultTransition(id);
  }
}
