import { getImageAddress } from 'services/widgets/default-image';
import { InputComponent } from '../InputComponent';
import { InputWrapper } from '../InputWrapper';
import { type InputProps, useInput } from '../use-input';
import { MediaInputButtons } from './MediaInputButtons';
import styles from './media.module.css';

function Preview({ address }: { address: string }) {
  if (/\.(webm|mp4)$/.test(address)) {
    return <video key={address} src={address} className={styles.preview} loop muted autoPlay />;
  }
  return <img src={getImageAddress(address)} alt="" className={styles.preview} />;
}

interface MediaUrlInputProps extends InputProps<string> {
  /** Shown while there is no value. */
  clearImage?: string;
}

/** The address of a picture or video. */
export const MediaUrlInput = InputComponent((props: MediaUrlInputProps) => {
  const { inputAttrs, wrapperAttrs, dataAttrs } = useInput('mediaurl', props);
  const { value, onChange, disabled, readOnly } = inputAttrs;
  const address = value || props.clearImage;
  return (
    <InputWrapper {...wrapperAttrs}>
      <fieldset
        {...dataAttrs}
        aria-label={inputAttrs['aria-label']}
        className={styles.media}
        data-value={value ?? ''}
      >
        {address && <Preview address={address} />}
        <MediaInputButtons {...{ value, onChange }} disabled={disabled || readOnly} />
      </fieldset>
    </InputWrapper>
  );
});

/** The address of a sound. */
export const AudioUrlInput = InputComponent((props: InputProps<string>) => {
  const { inputAttrs, wrapperAttrs, dataAttrs } = useInput('audiourl', props);
  const { value, onChange, disabled, readOnly } = inputAttrs;
  return (
    <InputWrapper {...wrapperAttrs}>
      <fieldset
        {...dataAttrs}
        aria-label={inputAttrs['aria-label']}
        className={styles.audio}
        data-value={value ?? ''}
      >
        <MediaInputButtons {...{ value, onChange }} disabled={disabled || readOnly} isAudio />
      </fieldset>
    </InputWrapper>
  );
});
