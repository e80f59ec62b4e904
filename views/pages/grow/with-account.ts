import { Services } from 'views/services';

/** Whoever is logged out is asked to log in first. */
export function withAccount(act: () => void) {
  if (Services.UserService.views.isLoggedIn) act();
  else Services.UserService.actions.showLogin();
}
