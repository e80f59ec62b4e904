import { Subject } from 'rxjs';
import { Inject, mutation, StatefulService } from 'services/core';
import { storage } from 'services/core/storage';
import { getAddress } from 'services/hosts/addresses';
import type { LayoutService } from 'services/layout';
import type { NavigationService } from 'services/navigation';
import { getPlatformService } from 'services/platforms';
import type { RecordingModeService } from 'services/recording-mode';
import type { SceneCollectionsService } from 'services/scene-collections';
import type { ScenesService } from 'services/scenes';
import type { OutputSettingsService } from 'services/settings/output';
import type { UserService } from 'services/user';
import type { WindowsService } from 'services/windows';
import { getEnvironment } from 'util/build-mode';
import { jfetch } from 'util/requests';
import type { ImportSource } from './steps';
import { type OverlayThemeRecord, THEME_METADATA } from './themes';
import { OnboardingViews } from './views';

export * from './steps';

/** All but `isOptimize` ask for one step alone. */
export interface OnboardingOptions {
  isLogin: boolean;
  isOptimize: boolean;
  isHardware: boolean;
  isImport: boolean;
}

export interface OnboardingState {
  options: OnboardingOptions;
  importedFrom: ImportSource | null;
  /** As it was at the start, or after the login: the steps themselves make collections. */
  existingSceneCollections: boolean;
}

/** What a platform with the capability "resolutionPreset" may name, such as "1280x720". */
interface ResolutionPreset {
  inputResolution?: string;
  outputResolution?: string;
}

const allSteps = { isLogin: false, isOptimize: false, isHardware: false, isImport: false };

/** Leads a new user through the first steps, and any user through one of them. */
export class OnboardingService extends StatefulService<OnboardingState> {
  static override initialState: OnboardingState = {
    options: { ...allSteps },
    importedFrom: null,
    existingSceneCollections: false,
  };

  @Inject() private layoutService!: LayoutService;
  @Inject() private navigationService!: NavigationService;
  @Inject() private outputSettingsService!: OutputSettingsService;
  @Inject() private recordingModeService!: RecordingModeService;
  @Inject() private sceneCollectionsService!: SceneCollectionsService;
  @Inject() private scenesService!: ScenesService;
  @Inject() private userService!: UserService;
  @Inject() private windowsService!: WindowsService;

  readonly localStorageKey = 'UserHasBeenOnboarded';

  onboardingCompleted = new Subject<void>();

  override init() {
    this.setExistingCollections();
  }

  override get views() {
    return new OnboardingViews(this.state);
  }

  get options() {
    return this.state.options;
  }

  /** Whether there is more than the one collection that the studio has made by itself. */
  get existingSceneCollections() {
    const collections = this.sceneCollectionsService.loadableCollections;
    return !(collections.length === 1 && collections[0].auto);
  }

  get shouldAddDefaultSources() {
    return !this.existingSceneCollections;
  }

  get themeMetadata() {
    return THEME_METADATA();
  }

  start(options: Partial<OnboardingOptions> = {}) {
    this.SET_OPTIONS({ ...allSteps, ...options });
    // They would cover the steps.
    this.windowsService.closeDialogs(({ isUnsaved = false }) => isUnsaved);
    this.navigationService.navigate('Onboarding');
  }

  /** Answers whether it has started. */
  startOnboardingIfRequired(): boolean {
    const isOnboarded = storage.getItem(this.localStorageKey) !== null;
    if (isOnboarded && !getEnvironment().QMD_FORCE_ONBOARDING_STEP) return false;
    this.start();
    return true;
  }

  finish() {
    if (storage.getItem(this.localStorageKey) === null) this.arrangeEditor();
    storage.setItem(this.localStorageKey, 'true');
    console.log('Set onboarding key successful.');
    this.applyResolutionPreset();
    if (this.sceneCollectionsService.newUserFirstLogin) {
      // Whoever took one step alone, such as a later login, may have been at work on the scenes.
      const isUntouched = !this.views.singletonStep || this.isSceneEmpty;
      this.sceneCollectionsService.setupDefaultSources(isUntouched && this.shouldAddDefaultSources);
    }
    this.navigationService.navigate('Studio');
    this.onboardingCompleted.next();
  }

  /** Names the program that the import step is to read from. */
  setImport(source: ImportSource) {
    this.SET_OBS_IMPORTED(source);
  }

  setExistingCollections() {
    this.SET_EXISTING_COLLECTIONS(this.existingSceneCollections);
  }

  fetchThemeData(id: number | string) {
    return jfetch<OverlayThemeRecord>(getAddress('overlays', `/api/overlay/${id}`));
  }

  /** By rising id. Fails when one of them does. */
  fetchThemes() {
    return Promise.all(Object.keys(this.themeMetadata).map(id => this.fetchThemeData(id)));
  }

  themeUrl(id: number) {
    return this.themeMetadata[id];
  }

  /** The usual layout has a feed, which only the events of an account can fill. */
  private arrangeEditor() {
    if (!this.userService.views.hasNoService || !this.layoutService.views.isUntouched) return;
    this.recordingModeService.setRecordingLayout();
  }

  private get isSceneEmpty() {
    return !this.scenesService.views.activeScene?.nodes.length;
  }

  private applyResolutionPreset() {
    const { platformType } = this.userService;
    const service = platformType && getPlatformService(platformType);
    if (!service?.hasCapability('resolutionPreset')) return;
    const { inputResolution, outputResolution } = service as ResolutionPreset;
    this.outputSettingsService.setSettings({
      mode: 'Advanced',
      inputResolution,
      streaming: { outputResolution },
    });
  }

  @mutation()
  private SET_OPTIONS(options: OnboardingOptions) {
    Object.assign(this.state.options, options);
  }

  @mutation()
  private SET_OBS_IMPORTED(source: ImportSource) {
    this.state.importedFrom = source;
  }

  @mutation()
  private SET_EXISTING_COLLECTIONS(exist: boolean) {
    this.state.existingSceneCollections = exist;
  }
}
