import type { AudioService, AudioSettings, AudioSource } from 'services/audio';
import { getServiceInstance } from 'services/core';
import { $t } from 'services/i18n';
import { getDefined } from 'util/defined';
import { CombinableCommand, Command } from '../command';
import { allowOnAir, stepOffAir } from './off-air';

const getViews = () => getServiceInstance<AudioService>('AudioService').views;

/** By the time of an undo a source can play a file without sound: then there is nothing to set. */
const findSource = (sourceId: string): AudioSource | undefined => getViews().getSource(sourceId);

export class SetAudioSettingsCommand extends Command {
  protected readonly sourceName: string;
  private readonly previous: Partial<AudioSettings>;

  constructor(
    override readonly sourceId: string,
    protected readonly patch: Partial<AudioSettings>,
  ) {
    super();
    const model = getDefined(findSource(sourceId)).getModel();
    this.sourceName = model.name;
    this.previous = Object.fromEntries(Object.entries(model).filter(([key]) => key in patch));
    if (patch.muted === false) allowOnAir(sourceId);
  }

  get description() {
    return $t('Edit %{sourceName}', { sourceName: this.sourceName });
  }

  execute() {
    this.set(this.patch);
  }

  rollback() {
    this.set(this.previous);
  }

  private set(settings: Partial<AudioSettings>) {
    const source = findSource(this.sourceId);
    if (!source) return;
    const { muted: off } = settings;
    const muted =
      off === undefined ? off : stepOffAir(source.sourceId, { isOff: source.muted, off });
    source.setSettings({ ...settings, muted });
  }
}

export class MuteSourceCommand extends SetAudioSettingsCommand {
  /** Left out, the source is switched: see `HideItemsCommand`. */
  constructor(sourceId: string, muted = !getDefined(findSource(sourceId)).muted) {
    super(sourceId, { muted });
  }

  override get description() {
    const { sourceName } = this;
    return $t(this.patch.muted ? 'Mute %{sourceName}' : 'Unmute %{sourceName}', { sourceName });
  }
}

export class HideMixerSourceCommand extends SetAudioSettingsCommand {
  constructor(sourceId: string) {
    super(sourceId, { mixerHidden: true });
  }

  override get description() {
    return $t('Hide %{sourceName}', { sourceName: this.sourceName });
  }
}

export class UnhideMixerSourcesCommand extends Command {
  private readonly hiddenIds = getViews()
    .getSources()
    .filter(({ mixerHidden }) => mixerHidden)
    .map(({ sourceId }) => sourceId);

  get description() {
    return $t('Unhide mixer items');
  }

  execute() {
    for (const id of this.hiddenIds) findSource(id)?.setHidden(false);
  }

  rollback() {
    for (const id of this.hiddenIds) findSource(id)?.setHidden(true);
  }
}

/** The steps of one move of a fader become one entry. */
export class SetDeflectionCommand extends CombinableCommand {
  private readonly sourceName: string;
  /** The position is rounded, and ends at a gain of 1. */
  private readonly previousMul: number;

  constructor(
    override readonly sourceId: string,
    private deflection: number,
  ) {
    super();
    const { name, fader } = getDefined(findSource(sourceId));
    this.sourceName = name;
    this.previousMul = fader.mul;
  }

  get description() {
    return $t('Adjust %{sourceName} volume', { sourceName: this.sourceName });
  }

  execute() {
    findSource(this.sourceId)?.setDeflection(this.deflection);
  }

  rollback() {
    findSource(this.sourceId)?.setMul(this.previousMul);
  }

  shouldCombine(other: this) {
    return other.sourceId === this.sourceId;
  }

  combine(other: this) {
    this.deflection = other.deflection;
  }
}
