/*
 * Keeps the content labels that Twitch offers, by id, and hands them out as a record or as options
 * for a form. setLabels takes the API's answer, drops the automatic label and stores the rest
 * before it raises the loaded flag, so the labels are in place when that flag goes up.
 */
import { mutation, PersistentStatefulService } from 'services/core';
import type {
  ContentClassificationLabel,
  GetContentClassificationLabelsResponse,
} from 'ts-twitch-api';

interface ContentClassificationState {
  /** By id. */
  contentClassificationOptions: Record<string, ContentClassificationLabel>;
  labelsLoaded: boolean;
}

/** Twitch sets this one by the category; nobody can choose it. */
const automaticLabel = 'MatureGame';

/** The labels with which a channel on Twitch can warn of its content. */
export class TwitchContentClassificationService extends PersistentStatefulService<ContentClassificationState> {
  static override defaultState: ContentClassificationState = {
    contentClassificationOptions: {},
    labelsLoaded: false,
  };

  load() {
    this.SET_LABELS_LOADED();
  }

  setLabels({ data }: GetContentClassificationLabelsResponse) {
    const labels = data
      .filter(({ id }) => id !== automaticLabel)
      .map(({ id, name, description }) => [id, { id, name, description }]);
    // Replaces the whole record, so a label that is no longer in the answer disappears.
    this.SET_LABELS(Object.fromEntries(labels));
    this.SET_LABELS_LOADED();
  }

  get areLabelsLoaded() {
    return this.state.labelsLoaded;
  }

  get labels() {
    return this.state.contentClassificationOptions;
  }

  /**
   * Twitch's channel update also goes through these options to state each label as on or off.
   */
  get options() {
    return Object.values(this.labels).map(({ id, name }) => ({ value: id, label: name }));
  }

  @mutation()
  SET_LABELS(labels: ContentClassificationState['contentClassificationOptions']) {
    this.state.contentClassificationOptions = labels;
  }

  @mutation()
  SET_LABELS_LOADED() {
    this.state.labelsLoaded = true;
  }
}
