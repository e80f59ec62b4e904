import { themeIds } from 'util/theme-ids';
import { useRealmObject } from 'views/hooks/use-realm-object';
import { Services } from 'views/services';
import {
  CheckboxInput,
  Form,
  InputWrapper,
  ListInput,
  TextInput,
  toOptions,
} from 'views/shared/inputs';
import { backgrounds, useSharedComponentsLibrary } from './gallery-module';
import styles from './SharedComponentsLibrary.module.css';

export function SettingsPanel() {
  const { bind, locales, lastChange } = useSharedComponentsLibrary();
  // The theme is no part of the state that a module follows.
  useRealmObject(Services.CustomizationService.state);
  return (
    <aside className={styles.panel}>
      <Form name="settings" layout="vertical">
        <ListInput label="Theme" options={toOptions(themeIds)} {...bind.theme} />
        <ListInput
          label="Layout"
          options={toOptions(['horizontal', 'vertical', 'inline'])}
          {...bind.layout}
        />
        <ListInput label="Background" options={toOptions(backgrounds)} {...bind.background} />
        <ListInput label="Size" options={toOptions(['default', 'large', 'small'])} {...bind.size} />
        <ListInput label="Language" options={toOptions(locales)} {...bind.locale} />
        <TextInput label="Placeholder" {...bind.placeholder} />
        <InputWrapper label="Miscellaneous">
          <CheckboxInput label="Has tooltips" {...bind.hasTooltips} />
          <CheckboxInput label="Required" {...bind.required} />
          <CheckboxInput label="Disabled" {...bind.disabled} />
        </InputWrapper>
        <InputWrapper label="Last change">
          <output className={styles.lastChange}>{lastChange.slice(0, 300) || 'none'}</output>
        </InputWrapper>
      </Form>
    </aside>
  );
}
