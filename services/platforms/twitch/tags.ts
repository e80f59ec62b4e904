import { mutation, PersistentStatefulService, ViewHandler } from 'services/core';

interface TwitchTagsState {
  tags: string[];
}

class TwitchTagsViews extends ViewHandler<TwitchTagsState> {
  get hasTags() {
    return this.tags.length > 0;
  }

  get tags() {
    return this.state.tags;
  }
}

/** The tags that the user has last given the channel on Twitch. */
export class TwitchTagsService extends PersistentStatefulService<TwitchTagsState> {
  static override defaultState: TwitchTagsState = { tags: [] };

  override get views() {
    return new TwitchTagsViews(this.state);
  }

  setTags(tags: string[]) {
    this.SET_TAGS(tags);
  }

  @mutation()
  private SET_TAGS(tags: string[]) {
    this.state.tags = [...tags];
  }
}
