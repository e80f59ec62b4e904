import type { AudioService } from 'services/audio';
import { Inject } from 'services/core';
import type { SettingsService } from '.';

/** Keeps the sources on the tracks that the outputs take, where the user has chosen none. */
export class SourceTracks {
  @Inject() private audioService!: AudioService;
  @Inject() private settingsService!: SettingsService;

  /** `save` can change the mode of the outputs, or switch the VOD on. */
  followSave(save: () => void) {
    const { isSimpleOutputMode: wasSimple, vodTrackEnabled: hadVod, vodTrack } = this.views;
    save();
    const { isSimpleOutputMode: isSimple, vodTrackEnabled: hasVod } = this.views;
    if (isSimple && !wasSimple) this.audioService.setSimpleTracks(hadVod ? vodTrack : undefined);
    if (!hasVod || hadVod) return;
    // Nobody can have prepared this track in the simple mode.
    if (isSimple) this.audioService.addTrack(this.views.vodTrack);
    else this.fillVod();
  }

  /** Collections from before the VOD know nothing of its track: it would be silent. */
  fillVod() {
    const { vodTrackEnabled, vodTrack } = this.views;
    const isSilent = !this.audioService.views.getSources().some(source => source.isOn(vodTrack));
    if (vodTrackEnabled && isSilent) this.audioService.addTrack(vodTrack);
  }

  private get views() {
    return this.settingsService.views;
  }
}
