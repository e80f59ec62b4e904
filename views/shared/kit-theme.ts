import { theme as kit, type ThemeConfig } from 'antd';
import { getThemeColor, type ThemeColor } from 'styles/themes';
import { isDarkTheme, type ThemeId } from 'util/theme-ids';

/** Dresses the controls in the colours of the theme variables. */
export function getKitTheme(id: ThemeId): ThemeConfig {
  const color = (name: ThemeColor) => getThemeColor(id, name);
  const colors = {
    colorPrimary: color('primary'),
    colorPrimaryHover: color('teal-hover'),
    colorPrimaryActive: color('teal'),
    colorLink: color('link'),
    colorLinkHover: color('link-active'),
    colorSuccess: color('teal'),
    colorInfo: color('primary'),
    colorWarning: color('info'),
    colorError: color('warning'),
    colorBgBase: color('background'),
    colorBgContainer: color('section'),
    colorBgElevated: color('dropdown-bg'),
    colorBgMask: color('modal-overlay'),
    colorBorder: color('button'),
    colorBorderDisabled: color('border'),
    colorBorderSecondary: color('border'),
    colorSplit: color('border'),
    colorIcon: color('icon'),
    colorIconHover: color('title'),
    colorText: color('paragraph'),
    colorTextHeading: color('title'),
    colorTextPlaceholder: color('midtone'),
    controlItemBgActive: color('dropdown-alt-bg'),
    controlItemBgActiveHover: color('dropdown-alt-bg'),
    controlItemBgHover: color('dropdown-alt-bg'),
    colorTextLightSolid: color('action-button-text'),
  };
  return {
    algorithm: [
      isDarkTheme(id) ? kit.darkAlgorithm : kit.defaultAlgorithm,
      // It would dim them; what it makes of them for further uses is welcome.
      (_seed, derived) => ({ ...derived!, ...colors }),
    ],
    token: {
      ...colors,
      fontFamily: 'Roboto, sans-serif',
      borderRadius: 4,
      motionDurationMid: '0.15s',
    },
    components: {
      Button: {
        fontWeight: 500,
        primaryShadow: 'none',
        defaultShadow: 'none',
        dangerShadow: 'none',
        defaultColor: color('paragraph'),
        defaultBg: color('button'),
        defaultBorderColor: color('button'),
        defaultHoverColor: color('title'),
        defaultHoverBg: color('button-hover'),
        defaultHoverBorderColor: color('button-hover'),
        defaultActiveColor: color('title'),
        defaultActiveBg: color('button'),
        defaultActiveBorderColor: color('button'),
      },
      Form: { labelColor: color('paragraph') },
      Input: {
        colorBgContainer: color('input-bg'),
        activeShadow: 'none',
        errorActiveShadow: 'none',
      },
      Modal: { contentBg: color('background'), headerBg: color('background') },
      Select: { selectorBg: color('dropdown-bg') },
      Tooltip: { colorTextLightSolid: color('title'), colorBgSpotlight: color('dropdown-bg') },
    },
  };
}
