import { App, ConfigProvider } from 'antd';
import cx from 'classnames';
import { type ReactNode, useMemo } from 'react';
import { useRealmObject } from 'views/hooks/use-realm-object';
import { Services } from 'views/services';
import { getKitTheme } from './kit-theme';
import { WindowLayers } from './WindowLayers';

interface ThemeRootProps {
  className?: string;
  children: ReactNode;
}

const belowTitleBar = 38;

const getPopupContainer = () => document.getElementById('mainWrapper') ?? document.body;

/** The outermost element of a window: gives everything inside it the colours of the user's theme. */
export function ThemeRoot({ className, children }: ThemeRootProps) {
  const { theme } = useRealmObject(Services.CustomizationService.state);
  const kitTheme = useMemo(() => getKitTheme(theme), [theme]);
  return (
    <ConfigProvider theme={kitTheme} getPopupContainer={getPopupContainer}>
      <div id="mainWrapper" className={cx('main', theme, className)}>
        <App
          component={false}
          message={{ getContainer: getPopupContainer, top: belowTitleBar }}
          notification={{ getContainer: getPopupContainer, top: belowTitleBar }}
        >
          {children}
          <WindowLayers />
        </App>
      </div>
    </ConfigProvider>
  );
}
