import { getAddress } from 'services/hosts/addresses';
import { $t } from 'services/i18n';
import type {
  DestinationType,
  FacebookGoLiveSettings,
  FacebookLiveVideo,
} from 'services/platforms/facebook';
import { openExternal } from 'shell/client/external';
import { Services } from 'views/services';
import type { ListOption } from 'views/shared/inputs';
import { injectFormBinding, injectState, useModule } from 'views/store';
import { EditedEntry } from '../edited-entry';
import { offerEventAgain } from '../offer-event-again';
import type { PlatformFormProps } from '../platform-form';

export type FacebookFormProps = PlatformFormProps<FacebookGoLiveSettings>;
type Privacy = NonNullable<FacebookGoLiveSettings['privacy']>['value'];

const destinationFields = ['destinationType', 'pageId', 'groupId', 'liveVideoId'] as const;

const drawIcon = (icon: string) => <i className={icon} aria-hidden />;

/** What the four groups of the Facebook form share. They are drawn anew with the form. */
export class FacebookEditStreamInfoModule {
  readonly state = injectState({
    /** By the id of a page or group. */
    pictures: {} as Record<string, string>,
    scheduledVideos: [] as FacebookLiveVideo[],
    scheduledVideosLoaded: false,
  });
  readonly pages = Services.FacebookService.state.facebookPages;
  readonly groups = Services.FacebookService.state.facebookGroups;
  readonly bind = injectFormBinding(
    () => this.settings,
    patch => this.updateSettings(patch),
  );

  private entry: EditedEntry<FacebookGoLiveSettings>;
  private isLoadingVideos = false;
  private hasReportedVideos = false;
  private picturesUnderway = new Set<string>();

  constructor(
    private props: FacebookFormProps,
    private showError: (text: string) => unknown,
  ) {
    this.entry = new EditedEntry(props);
  }

  destroy() {
    this.entry.cancelFill();
  }

  get settings() {
    return this.entry.value;
  }

  setProps(props: FacebookFormProps) {
    this.props = props;
    this.entry.receive(props);
    if (this.shouldShowEvents && !this.state.scheduledVideosLoaded) {
      void this.loadScheduledBroadcasts();
    }
    const { pageId, groupId } = this.settings;
    for (const id of [pageId, groupId]) if (id) void this.loadPicture(id);
  }

  updateSettings(patch: Partial<FacebookGoLiveSettings>) {
    const movesStream = destinationFields.some(
      field => field in patch && patch[field] !== this.settings[field],
    );
    if (movesStream) this.entry.cancelFill();
    this.entry.update(patch);
  }

  setPrivacy(value: Privacy) {
    this.updateSettings({ privacy: { value } });
  }

  get layoutMode() {
    return this.props.layoutMode;
  }

  get isUpdateMode() {
    return !!this.props.isUpdateMode;
  }

  get shouldShowDestinationType() {
    return !this.settings.liveVideoId;
  }

  get shouldShowGroups() {
    return this.offersListOf('group');
  }

  get shouldShowPages() {
    return this.offersListOf('page');
  }

  private offersListOf(type: DestinationType) {
    const { destinationType, liveVideoId } = this.settings;
    return destinationType === type && !this.isUpdateMode && !liveVideoId;
  }

  get shouldShowEvents() {
    return !this.isUpdateMode && !this.props.isScheduleMode;
  }

  get shouldShowPrivacy() {
    return this.settings.destinationType === 'me';
  }

  get shouldShowPrivacyWarn() {
    const { liveVideoId, privacy } = this.settings;
    return liveVideoId ? !!privacy?.value : privacy?.value !== 'SELF';
  }

  getDestinationOptions(): ListOption<DestinationType>[] {
    const image = Services.FacebookService.state.userAvatar;
    return [
      { value: 'me', label: $t('Share to Your Timeline'), image },
      { value: 'page', label: $t('Share to a Page You Manage'), image: drawIcon('fas fa-flag') },
    ];
  }

  getPrivacyOptions(): ListOption<Privacy>[] {
    const options: ListOption<Privacy>[] = [
      { value: 'EVERYONE', label: $t('Public'), image: drawIcon('fas fa-globe') },
      { value: 'ALL_FRIENDS', label: $t('Friends'), image: drawIcon('fas fa-user-friends') },
      { value: 'SELF', label: $t('Only Me'), image: drawIcon('fas fa-lock') },
    ];
    if (!this.settings.liveVideoId && !this.isUpdateMode) return options;
    return [{ value: '', label: $t('Do not change privacy settings') }, ...options];
  }

  async onEventChange(id?: string) {
    const video = this.state.scheduledVideos.find(video => video.id === id);
    const { memory } = this.props;
    const earlier = memory?.events.facebook;
    delete memory?.events.facebook;
    this.entry.cancelFill();
    if (earlier) this.entry.undo(earlier);
    if (!video) {
      // One that the window was opened with has replaced nothing here.
      const { state, views } = Services.FacebookService;
      const own = { ...state.settings, ...views.findDestination() };
      const destination = !earlier && { pageId: own.pageId, groupId: own.groupId };
      // A new video has no privacy that could stay.
      const privacy = this.settings.privacy?.value ? this.settings.privacy : own.privacy;
      return this.updateSettings({ liveVideoId: '', privacy, ...destination });
    }
    const fill = this.entry.fill(
      Services.FacebookService.actions.return.fetchStartStreamOptionsForVideo(
        video.id,
        video.destinationType!,
        video.destinationId!,
      ),
      () => void offerEventAgain(() => this.onEventChange(id)),
    );
    memory?.watchFill?.(fill);
    if ((await fill) === 'filled' && memory) {
      memory.events.facebook = { id: video.id, ...this.entry.lastFill };
    }
  }

  async loadScheduledBroadcasts() {
    const { FacebookService } = Services;
    const destinationId = FacebookService.views.getDestinationId(this.settings);
    if (!destinationId || this.isLoadingVideos) return;
    const { liveVideoId, destinationType } = this.settings;
    const facebook = FacebookService.actions.return;
    this.isLoadingVideos = true;
    try {
      const scheduledVideos = await facebook.fetchAllVideos(true);
      if (liveVideoId && !scheduledVideos.some(({ id }) => id === liveVideoId)) {
        scheduledVideos.push(
          await (destinationType === 'page'
            ? facebook.fetchVideo(liveVideoId, 'page', destinationId)
            : facebook.fetchVideo(liveVideoId, 'me', 'me')),
        );
      }
      this.state.update({ scheduledVideos, scheduledVideosLoaded: true });
    } catch {
      // Each drawing of the form tries again.
      if (!this.hasReportedVideos) this.showError($t('Failed to load Facebook events'));
      this.hasReportedVideos = true;
    } finally {
      this.isLoadingVideos = false;
    }
  }

  loadPictures(type: 'page' | 'group') {
    const { facebookPages, facebookGroups } = Services.FacebookService.state;
    for (const { id } of type === 'page' ? facebookPages : facebookGroups)
      void this.loadPicture(id);
  }

  async loadPicture(id: string) {
    if (this.state.pictures[id] || this.picturesUnderway.has(id)) return;
    this.picturesUnderway.add(id);
    const picture = await Services.FacebookService.actions.return.fetchPicture(id);
    this.picturesUnderway.delete(id);
    // Storing none would draw the form again, which would ask again, without end.
    if (picture) this.state.setPictures({ ...this.state.pictures, [id]: picture });
  }

  verifyGroup() {
    openExternal(getAddress('facebookWeb', `/groups/${this.settings.groupId}/edit`));
  }
}

export const useFacebook = () => useModule(FacebookEditStreamInfoModule);
