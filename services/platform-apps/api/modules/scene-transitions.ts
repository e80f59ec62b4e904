import { Inject } from 'services/core';
import type { TransitionsService } from 'services/transitions';
import { ETransitionType } from 'services/transitions/records';
import { asNumber, asRecord, asText, ifGiven } from 'util/arguments';
import { describeFailure, isUrl } from 'util/requests';
import { getAssetUrl } from '../../addresses';
import type { PlatformAppAssetsService } from '../../assets';
import { disturbing } from '../app-limits';
import { type ApiCallContext, apiMethod, EApiPermissions, Module } from '../module';

export class SceneTransitionsModule extends Module {
  readonly moduleName = 'SceneTransitions';
  readonly permissions = [EApiPermissions.SceneTransitions];

  @Inject() private platformAppAssetsService!: PlatformAppAssetsService;
  @Inject() private transitionsService!: TransitionsService;

  /**
   * A stinger that the user can't edit. Its `url` is an address or a path inside the app, its
   * `transitionPoint` in milliseconds.
   */
  @apiMethod(disturbing)
  async createTransition({ app }: ApiCallContext, options: unknown) {
    const given = asRecord(options, 'options');
    const [name, url] = [asText(given.name, 'name'), asText(given.url, 'url')];
    const point = ifGiven(given.transitionPoint, 'transitionPoint', asNumber) ?? 0;
    const assetUrl = isUrl(url) ? url : getAssetUrl(app, url);

    const assets = this.platformAppAssetsService;
    const path = await assets.addPlatformAppAsset(app.id, assetUrl).catch(failure => {
      throw new Error(`The video could not be fetched: ${describeFailure(failure)}`);
    });
    const { id, type } = this.transitionsService.createTransition(ETransitionType.Stinger, name, {
      settings: { path, transition_point: point },
      propertiesManagerSettings: { appId: app.id, locked: true },
    });
    assets.linkAsset(app.id, assetUrl, 'transition', id);
    return { id, name, type };
  }
}
