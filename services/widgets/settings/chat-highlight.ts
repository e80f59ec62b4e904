/*
 * Pins a chat message, removes it, and reports whether one stays until it is unpinned. The
 * duration is seconds in the editor and milliseconds in a save or a pin. It also decides whether a
 * pin is reported, since a message with a time limit emits nothing. hasPinnedMessage is a plain
 * Subject, which keeps no last value, so a listener must have subscribed before the pin is
 * reported.
 */
import { Subject } from 'rxjs';
import { InheritMutations } from 'services/core';
import { $t } from 'services/i18n';
import { warnOfFailure } from 'util/requests';
import { v4 as uuid } from 'uuid';
import { metadata, type WidgetFields } from '../input-metadata';
import { WidgetType } from '../widgets-data';
import { color, font, fontWeight, textSize } from './fields';
import { convertKeys, toMilliseconds, toSeconds } from './units';
import { type WidgetData, type WidgetSettings, WidgetSettingsService } from './widget-settings';

export interface PinRequest {
  messageToPin: { tags: Record<string, unknown>; [more: string]: unknown };
  [more: string]: unknown;
}

/** In milliseconds; 0 is for ever. */
const getDuration = ({ highlight_duration: seconds }: WidgetSettings) =>
  Number(seconds) > 0 ? toMilliseconds(seconds) : 0;

/** Shows the message of the chat that the user has pinned. */
@InheritMutations()
export class ChatHighlightService extends WidgetSettingsService {
  protected readonly type = WidgetType.ChatHighlight;

  /** True when a message stays until it is unpinned. */
  hasPinnedMessage = new Subject<boolean>();

  override getMetadata(): WidgetFields {
    return {
      duration: metadata.slider({
        title: $t('Duration'),
        tooltip: $t('A duration of 0 is indefinite'),
      }),
      fontFamily: font($t('Font Family')),
      messageFontSize: textSize($t('Message Font Size')),
      messageFontWeight: fontWeight($t('Message Font Weight'), 100),
      messageTextColor: color($t('Message Text Color')),
      messageBackgroundColor: color($t('Message Background Color')),
      nameFontSize: textSize($t('Name Font Size')),
      nameFontWeight: fontWeight($t('Name Font Weight'), 100),
      nameTextColor: color($t('Name Text Color')),
      nameBackgroundColor: color($t('Name Background Color')),
    };
  }

  /**
   * The counterpart of patchBeforeSend: 5000 ms is read as 5 and goes out as 5000 again. A change
   * of unit must be made in both.
   */
  override patchAfterFetch(data: WidgetData) {
    return { ...data, settings: convertKeys(data.settings, ['highlight_duration'], toSeconds) };
  }

  /**
   * `enabled` follows the spread, so it is sent as true whatever the settings say. A missing,
   * negative or non-numeric duration is sent as 0.
   */
  override patchBeforeSend(settings: WidgetSettings) {
    return { ...settings, enabled: true, highlight_duration: getDuration(settings) };
  }

  /** It doesn't wait for the server's answer. */
  async pinMessage(pin: PinRequest) {
    // If the settings can't be fetched, nothing is posted and the caller gets the error.
    const highlightDuration = getDuration((await this.fetchData()).settings);
    // This writes into the caller's object. Each call sets a new id, also when the same message is
    // pinned again.
    pin.messageToPin.tags.id = uuid();
    // The promise is not returned, so its failure has to be handled here; the caller can't catch
    // it.
    this.post('/pin', { ...pin, highlightDuration }).then(
      () => highlightDuration === 0 && this.hasPinnedMessage.next(true),
      failure => warnOfFailure('The message was not pinned', failure),
    );
  }

  unpinMessage() {
    // False is emitted after the server has answered, so a failed request leaves the last reported
    // state standing.
    this.post('/clear-pin').then(
      () => this.hasPinnedMessage.next(false),
      failure => warnOfFailure('The message was not unpinned', failure),
    );
  }

  async getCurrentPin() {
    const [pin, { settings }] = await Promise.all([
      this.request({ url: `${this.getApiSettings().dataFetchUrl}/get-existing-pin` }),
      this.fetchData(),
    ]);
    // A null answer and an empty object both count as no pin.
    const isPinned = pin && Object.keys(pin).length > 0;
    // Without a lasting pin nothing is emitted, not even false.
    if (isPinned && getDuration(settings) === 0) this.hasPinnedMessage.next(true);
  }
}
