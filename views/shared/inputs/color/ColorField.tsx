import { Button, ColorPicker, Input, type InputProps, Space } from 'antd';
import { type KeyboardEvent, useState } from 'react';
import { $t } from 'services/i18n';
import { Services } from 'views/services';
import styles from './ColorField.module.css';
import { type Color, colorToHex, parseColor, parseScreenColor } from './color-text';

interface ColorFieldProps
  extends Pick<InputProps, 'disabled' | 'readOnly' | 'placeholder' | 'size' | 'name'> {
  value?: Color;
  onChange: (color: Color) => void;
}

const { EyeDropper } = window as {
  EyeDropper?: new () => { open(): Promise<{ sRGBHex: string }> };
};

export default function ColorField({ value = '', onChange, ...attrs }: ColorFieldProps) {
  const hasAlpha = typeof value !== 'string';
  const hex = colorToHex(value);
  const isLocked = attrs.disabled || attrs.readOnly;
  const [isOpen, setOpen] = useState(false);
  /** It stands until the colour becomes another one. */
  const [typed, setTyped] = useState<{ text: string; hex: string } | null>(null);

  function type(text: string) {
    const color = parseColor(text, hasAlpha);
    setTyped({ text, hex: color ? colorToHex(color) : hex });
    if (color) onChange(color);
  }

  async function pickFromScreen() {
    Services.UsageStatisticsService.actions.recordFeatureUsage('screenColorPicker');
    // It fails when the user presses Escape.
    const answer = await new EyeDropper!().open().catch(() => null);
    const color = answer && parseScreenColor(answer.sRGBHex, hasAlpha);
    if (color) onChange(color);
  }

  function onKeyDown(event: KeyboardEvent) {
    if (event.key === 'Escape' && isOpen) event.stopPropagation();
    if (event.key === 'Escape' || event.key === 'Tab') setOpen(false);
  }

  return (
    <Space.Compact block>
      <ColorPicker
        value={hex || '#000000'}
        open={isOpen && !isLocked}
        onOpenChange={setOpen}
        placement="bottomLeft"
        arrow={false}
        disabledAlpha={!hasAlpha}
        // By way of its text, the opacity is one that a byte can hold and comes back unchanged.
        onChange={color => type(colorToHex(color.toRgb()).slice(0, hasAlpha ? 9 : 7))}
      >
        <div className={styles.field}>
          <Input
            {...attrs}
            spellCheck={false}
            value={typed?.hex === hex ? typed.text : hex}
            prefix={<span className={styles.swatch} style={{ background: hex }} />}
            onChange={event => type(event.target.value)}
            onKeyDown={onKeyDown}
            onBlur={() => setTyped(null)}
          />
        </div>
      </ColorPicker>
      {EyeDropper && (
        <Button
          title={$t('Pick Screen Color')}
          aria-label={$t('Pick Screen Color')}
          icon={<i className="fas fa-eye-dropper" />}
          size={attrs.size}
          disabled={isLocked}
          onClick={pickFromScreen}
        />
      )}
    </Space.Compact>
  );
}
