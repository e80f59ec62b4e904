/*
 * Holds the forms for the sections of the alert box. Most inputs pair a key of the metadata with a
 * setting, and `Design` puts the path of the selected variation before it, so the same form serves
 * each kind and variation. Parts that the settings lack are not drawn. Where one input stands for
 * more than one setting, or a change brings another with it, `InputOf` is used with its own
 * handler instead of `Field`.
 */
import { $t } from 'services/i18n';
import { Field, Fields, Heading, InputOf, type Rows } from '../Fields';
import { useWidgetSettings } from '../widget-settings';
import { useAlertBoxEditor } from './alert-box-editor';

/** The global setting with the smallest amount that sets a kind's alert off. */
const triggerAmountMap: Record<string, string | undefined> = {
  bits: 'bits_alert_min_amount',
  donations: 'donation_alert_min_amount',
  raids: 'raid_raider_minimum',
};

/** Each alert waits until the user approves it. */
const unlimited = -1;

/** Settings of the selected variation. With `within`, only where its design has that part. */
function Design({ rows, within }: { rows: Rows; within?: string }) {
  const { read } = useWidgetSettings();
  const { metadata, designPath } = useAlertBoxEditor();
  // With "text" as `within`, the row fontSize: "size" reads and writes the path settings, text,
  // size of the variation.
  const below = within ? [...designPath, within] : designPath;
  // Only undefined counts as missing: a part that is null or empty still gets its inputs. While
  // the variation itself is missing, nothing is drawn.
  return read(...below) !== undefined && <Fields {...{ metadata, rows, below }} />;
}

/** Only the server of some platforms sends it. */
function Optional({ input, setting = input }: { input: string; setting?: string }) {
  const { read } = useWidgetSettings();
  const { designPath } = useAlertBoxEditor();
  // The test is on the setting, the row on the input: "skillImage" with "useSkillImage" looks for
  // the latter and takes the former from the metadata.
  return read(...designPath, setting) !== undefined && <Design rows={{ [input]: setting }} />;
}

export function General() {
  const { read } = useWidgetSettings();
  const { metadata } = useAlertBoxEditor();
  // The delay appears only while interrupting is on. Its value stays in the settings when the row
  // goes, since hiding it writes nothing.
  const rows = {
    bgColor: 'background_color',
    alertDelay: 'alert_delay',
    interruptMode: 'interrupt_mode',
    ...(!!read('interrupt_mode') && { interruptDelay: 'interrupt_mode_delay' }),
  };
  return <Fields {...{ metadata, rows }} />;
}

export function Moderation() {
  const { read, write } = useWidgetSettings();
  const { metadata } = useAlertBoxEditor();
  const path = ['moderation_delay'];
  // One setting serves two inputs: -1 turns the switch on and hides the delay, and any other value
  // is the delay itself. Turning the switch off writes 0, so an earlier delay such as 30 does not
  // come back.
  const isUnlimited = read(...path) === unlimited;
  return (
    <>
      <InputOf
        name="unlimited"
        field={metadata.unlimitedAlertMod}
        value={isUnlimited}
        onChange={isOn => write(path, isOn ? unlimited : 0)}
      />
      {!isUnlimited && <Field field={metadata.moderationDelay} path={path} />}
    </>
  );
}

export const Title = () => (
  <Design
    within="text"
    rows={{
      template: 'format',
      fontFamily: 'font',
      fontSize: 'size',
      textThickness: 'thickness',
      primaryColor: 'color',
      secondaryColor: 'color2',
    }}
  />
);

export const Media = () => (
  <>
    <Optional input="skillImage" setting="useSkillImage" />
    <Design within="image" rows={{ imageFile: 'href' }} />
    <Design within="sound" rows={{ soundFile: 'href', soundVolume: 'volume' }} />
  </>
);

/**
 * Split in three because `textAnimation` lies under "text" and its neighbours directly in the
 * design. One `Design` can take just one place, and the order on screen would be lost if the rows
 * were joined by place.
 */
export const Animation = () => (
  <>
    <Design rows={['showAnimation', 'hideAnimation', 'duration']} />
    <Design within="text" rows={{ textAnimation: 'animation' }} />
    <Design rows={['textDelay']} />
  </>
);

/**
 * The switch belongs to the kind as a whole and goes through `setShowMessage`, which for "subs"
 * writes two settings. The rest belongs to the selected variation. Speech has its own heading, so
 * its presence is tested here too; otherwise the heading would stand over nothing.
 */
export function Message() {
  const { read } = useWidgetSettings();
  const { metadata, selectedAlert, selectedVariation, setShowMessage } = useAlertBoxEditor();
  // The server keeps no minimum for the messages of subscribers.
  const hasAmounts = selectedAlert !== 'subs';
  return (
    <>
      <InputOf
        name="showMessage"
        field={metadata.showMessage}
        value={read(selectedAlert, 'showMessage')}
        onChange={isOn => setShowMessage(!!isOn)}
      />
      <Design
        within="message"
        rows={{
          ...(hasAmounts && { minAmount: 'minAmount' }),
          fontFamily: 'font',
          fontSize: 'size',
          messageWeight: 'weight',
          textColor: 'color',
          messageEmojis: 'allowEmotes',
        }}
      />
      {selectedVariation?.settings?.tts && selectedAlert !== 'merch' && (
        <>
          <Heading text={$t('Text to Speech')} />
          <Design
            within="tts"
            rows={{
              ttsEnabled: 'enabled',
              ...(hasAmounts && { ttsMinAmount: 'minAmount' }),
              ttsVolume: 'volume',
              ttsLanguage: 'language',
              ttsSecurity: 'security',
            }}
          />
        </>
      )}
    </>
  );
}

export function Alert() {
  const { metadata, selectedAlert, selectedVariation, variationPath, isDefault, setCondition } =
    useAlertBoxEditor();
  // These amounts lie at the root of the settings and not in a variation, so a change made while
  // one variation is selected holds for the whole kind.
  const triggerAmount = triggerAmountMap[selectedAlert];
  // The condition goes through `setCondition` because its operand may have to change with it. The
  // operand below is a plain field, and its metadata is asked for with the current condition. The
  // default variation has neither.
  return (
    <>
      {['sparksEnabled', 'minSparksTrigger', 'embersEnabled', 'minEmbersTrigger'].map(input => (
        <Optional key={input} input={input} />
      ))}
      {triggerAmount && <Field field={metadata.minTriggerAmount} path={[triggerAmount]} />}
      {selectedAlert === 'donations' && (
        <Field field={metadata.minRecentEvents} path={['recent_events_donation_min_amount']} />
      )}
      {!isDefault && (
        <>
          <InputOf
            name="condition"
            field={metadata.conditions}
            value={selectedVariation?.condition}
            onChange={condition => setCondition(String(condition))}
          />
          <Field field={metadata.variations} path={[...variationPath, 'conditionData']} />
        </>
      )}
    </>
  );
}
