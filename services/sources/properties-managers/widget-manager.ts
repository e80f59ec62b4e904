import { merge, type Subscription } from 'rxjs';
import { Inject } from 'services/core';
import type { UserService } from 'services/user';
import type { WidgetsService, WidgetType } from 'services/widgets';
import { PropertiesManager } from './properties-manager';

/** For a web page that is the user's widget of the kind `widgetType`. */
export class WidgetManager extends PropertiesManager {
  @Inject() private userService!: UserService;
  @Inject() private widgetsService!: WidgetsService;

  /** The address holds the user's token. */
  override readonly denylist = ['url', 'is_local_file', 'local_file'];

  private logins?: Subscription;

  override init() {
    this.showOwnPage();
    // The service can hand out a new token while the login runs.
    const { userLogin, userLoginFinished } = this.userService;
    this.logins = merge(userLogin, userLoginFinished).subscribe(() => this.showOwnPage());
  }

  override destroy() {
    super.destroy();
    this.logins?.unsubscribe();
  }

  /** A widget from a file has no address, and one of a collection may have another user's. */
  private showOwnPage() {
    const url = this.widgetsService.getWidgetUrl(this.settings.widgetType as WidgetType);
    if (url && url !== this.obsSource.settings.url) this.obsSource.update({ url });
  }
}
