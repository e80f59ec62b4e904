import { NodeObs, type PermissionsStatus } from 'obs-api';
import { Subject } from 'rxjs';
import { Service } from 'services/core';

/** Whether the system lets the studio use camera and microphone. Only macOS asks its users. */
export class MacPermissionsService extends Service {
  permissionsUpdated = new Subject<PermissionsStatus>();

  getPermissionsStatus(): PermissionsStatus {
    return NodeObs.GetPermissionsStatus();
  }

  requestPermissions() {
    NodeObs.RequestPermissions(permissions => this.permissionsUpdated.next(permissions));
  }
}
