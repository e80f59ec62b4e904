import { $t } from 'services/i18n';
import { BoolButtonInput } from 'views/shared/inputs';
import styles from './AdvancedAudio.module.css';
import { hasTrack, withTrack } from './tracks';

interface TrackTogglesProps {
  /** Names the group for screen readers. */
  label: string;
  tracks: number[];
  mask: number;
  disabled?: boolean;
  onChange: (mask: number) => void;
}

/** A numbered square for each of these tracks. */
export function TrackToggles({ label, tracks, mask, disabled, onChange }: TrackTogglesProps) {
  return (
    <fieldset aria-label={label} className={styles.toggles}>
      {[...new Set(tracks)].map(track => (
        <BoolButtonInput
          key={track}
          label={track + 1}
          aria-label={$t('Track %{number}', { number: track + 1 })}
          value={hasTrack(mask, track)}
          disabled={disabled}
          onChange={isOn => onChange(withTrack(mask, track, isOn))}
        />
      ))}
    </fieldset>
  );
}
