import { App, ConfigProvider, theme as kit, type ThemeConfig } from 'antd';
import cx from 'classnames';
import { type ReactNode, useMemo } from 'react';
import { getThemeColor, type ThemeColor } from 'styles/themes';
import { isDarkTheme, type ThemeId } from 'util/theme-ids';
import { useRealmObject } from 'views/hooks/use-realm-object';
import { Services } from 'views/services';

/** The controls take the same colours as the theme variables. */
function getKitTheme(id: ThemeId): ThemeConfig {
  const color = (name: ThemeColor) => getThemeColor(id, name);
  return {
    algorithm: isDarkTheme(id) ? kit.darkAlgorithm : kit.defaultAlgorithm,
    token: {
      fontFamily: 'Roboto, sans-serif',
      borderRadius: 4,
      colorPrimary: color('primary'),
      colorLink: color('link'),
      colorLinkHover: color('link-active'),
      colorError: color('warning'),
      colorWarning: color('info'),
      colorInfo: color('primary'),
      colorBgBase: color('background'),
      colorBgContainer: color('section'),
      colorBgElevated: color('dropdown-bg'),
      colorBorder: color('button'),
      colorBorderSecondary: color('border'),
      colorText: color('paragraph'),
      colorTextHeading: color('title'),
      colorTextLightSolid: color('action-button-text'),
      motionDurationMid: '0.15s',
    },
    components: {
      Input: { colorBgContainer: color('input-bg') },
      Tooltip: { colorTextLightSolid: color('title'), colorBgSpotlight: color('dropdown-bg') },
    },
  };
}

interface ThemeRootProps {
  className?: string;
  children: ReactNode;
}

const getPopupContainer = () => document.getElementById('mainWrapper') ?? document.body;

/** The outermost element of a window: gives everything inside it the colours of the user's theme. */
export function ThemeRoot({ className, children }: ThemeRootProps) {
  const { theme } = useRealmObject(Services.CustomizationService.state);
  const kitTheme = useMemo(() => getKitTheme(theme), [theme]);
  return (
    <ConfigProvider theme={kitTheme} getPopupContainer={getPopupContainer}>
      <div id="mainWrapper" className={cx(theme, className)} style={{ height: '100%' }}>
        <App
          component={false}
          message={{ getContainer: getPopupContainer }}
          notification={{ getContainer: getPopupContainer }}
        >
          {children}
        </App>
      </div>
    </ConfigProvider>
  );
}
