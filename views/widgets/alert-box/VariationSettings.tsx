import { getAddress } from 'services/hosts/addresses';
import { $t } from 'services/i18n';
import { openExternal } from 'shell/client/external';
import { Services } from 'views/services';
import {
  AudioUrlInput,
  CheckboxInput,
  ColorInput,
  FontFamilyInput,
  FontSizeInput,
  FontWeightInput,
  InputWrapper,
  ListInput,
  MediaUrlInput,
  NumberInput,
  SliderInput,
  TextInput,
} from 'views/shared/inputs';
import { AlertLayoutInput } from '../common/LayoutInput';
import { Panel } from '../window/panels';
import { useAlertBox } from './alert-box-module';
import { Info } from './Info';

interface KindProps {
  type: string;
}

function CommonAlertSettings({ type, hiddenFields }: KindProps & { hiddenFields?: string[] }) {
  const { createVariationBinding, isCustomCodeEnabled } = useAlertBox();
  const bind = createVariationBinding(type, hiddenFields);
  const minimum = bind.alert_message_min_amount;
  return (
    <>
      {!bind.image_href.hidden && <MediaUrlInput {...bind.image_href} />}
      {!isCustomCodeEnabled && <AlertLayoutInput {...bind.layout} />}
      <AudioUrlInput {...bind.sound_href} />
      <SliderInput {...bind.sound_volume} debounce={500} />
      <TextInput {...bind.message_template} />
      {isCustomCodeEnabled && <SliderInput {...bind.alert_duration} />}
      {minimum.value !== undefined && (
        <NumberInput label={$t('Min. Amount to Trigger Alert')} min={0} {...minimum} />
      )}
    </>
  );
}

function openTipPageEditor() {
  openExternal(getAddress('quillmarch', '/editor?ref=tarvo'));
  Services.UsageStatisticsService.actions.recordFeatureUsage('openDonationSettings');
}

const DonationSettings = () => (
  <>
    <CommonAlertSettings type="donation" />
    <Info
      message={$t('Need to set up tipping?')}
      onClick={() => Services.MagicLinkService.actions.openDonationSettings()}
    />
    <Info
      message={$t('Customize your tip page where viewers can send you donations')}
      onClick={openTipPageEditor}
    />
  </>
);

function MerchSettings() {
  const ownImage = useAlertBox().createVariationBinding('merch').use_custom_image;
  return (
    <>
      <InputWrapper>
        <CheckboxInput {...ownImage} />
      </InputWrapper>
      <CommonAlertSettings type="merch" hiddenFields={ownImage.value ? [] : ['image_href']} />
    </>
  );
}

function AnimationSettingsPanel({ type }: KindProps) {
  const { createVariationBinding, animationOptions } = useAlertBox();
  const bind = createVariationBinding(type);
  return (
    <Panel title={$t('Animations')}>
      <SliderInput {...bind.alert_duration} />
      <ListInput {...bind.show_animation} options={animationOptions.show} />
      <ListInput {...bind.hide_animation} options={animationOptions.hide} />
      <SliderInput {...bind.text_delay} min={0} />
      <ListInput {...bind.text_animation} options={animationOptions.text} />
    </Panel>
  );
}

function FontSettingsPanel({ type }: KindProps) {
  const bind = useAlertBox().createVariationBinding(type);
  return (
    <Panel title={$t('Font Settings')}>
      <FontFamilyInput {...bind.font} />
      <FontSizeInput {...bind.font_size} hasNumberInput />
      <FontWeightInput {...bind.font_weight} />
      <ColorInput {...bind.font_color} />
      <ColorInput {...bind.font_color2} />
    </Panel>
  );
}

const kindSections: Record<string, typeof CommonAlertSettings | undefined> = {
  donation: DonationSettings,
  merch: MerchSettings,
};

/** The design of one kind of alert. */
export function VariationSettings({ type }: KindProps) {
  const { isCustomCodeEnabled } = useAlertBox();
  const KindSection = kindSections[type] ?? CommonAlertSettings;
  return (
    <>
      <KindSection type={type} />
      {!isCustomCodeEnabled && <AnimationSettingsPanel type={type} />}
      {!isCustomCodeEnabled && <FontSettingsPanel type={type} />}
    </>
  );
}
