import { WHITE_LIST } from 'services/i18n';
import type { ThemeId } from 'util/theme-ids';
import { Services } from 'views/services';
import type { FormLayout } from 'views/shared/inputs/Form';
import { alertAsync } from 'views/shared/modals';
import { injectFormBinding, injectState, merge, useModule } from 'views/store';

export const backgrounds = ['none', 'section', 'section-alt', 'error'] as const;

/** How all examples of the gallery are shown. */
export class SharedComponentsModule {
  state = injectState({
    layout: 'horizontal' as FormLayout,
    hasTooltips: false,
    required: false,
    placeholder: 'Start typing',
    disabled: false,
    size: 'middle' as 'default' | 'small' | 'middle' | 'large',
    background: 'section' as (typeof backgrounds)[number],
    locales: WHITE_LIST,
    /** What an example has reported last. */
    lastChange: '',
  });

  globalState = {
    get theme(): ThemeId {
      return Services.CustomizationService.currentTheme;
    },
    set theme(theme) {
      Services.CustomizationService.actions.setTheme(theme);
    },
    get locale(): string {
      return Services.I18nService.state.locale;
    },
    set locale(_locale) {
      void alertAsync('Not implemented');
    },
  };

  mergedState = merge(this.state.getters, this.globalState);

  bind = injectFormBinding(
    () => this.mergedState,
    patch => Object.assign(this.mergedState, patch),
  );

  get controlSize() {
    return this.state.size === 'default' ? undefined : this.state.size;
  }

  /** For the inputs of the examples. */
  get sharedProps() {
    const { hasTooltips, required, placeholder, disabled } = this.state;
    return {
      tooltip: hasTooltips ? 'This is tooltip' : undefined,
      placeholder: placeholder || undefined,
      size: this.controlSize,
      required,
      disabled,
    };
  }

  showChange(value: unknown, name?: string) {
    this.state.setLastChange(`${name} = ${JSON.stringify(value)}`);
  }
}

export const useSharedComponentsLibrary = () => useModule(SharedComponentsModule);

/** The gallery's module, with a state of the calling view's own and its `bind`. */
export const useExampleValues = <T extends object>(initial: T) =>
  useSharedComponentsLibrary().extend(() => {
    const values = injectState<T>(initial);
    return { bind: injectFormBinding<T>(() => values, values.update) };
  });

export const colorOptions = ['Red', 'Green', 'Blue', 'Orange'].map((label, index) => ({
  label,
  value: index + 1,
}));
