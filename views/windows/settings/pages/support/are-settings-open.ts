import { Services } from 'views/services';

/** A dialog that opens after they were closed would show in a hidden window, or over another view. */
export function areSettingsOpen() {
  const { isShown, componentName } = Services.WindowsService.state.child;
  return isShown && componentName === 'Settings';
}
