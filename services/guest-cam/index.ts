import { Service } from 'services/core';

/** Guests whose cameras are sources of a scene. There are no rooms yet. */
export class GuestCamService extends Service {
  get views() {
    return { getGuestBySourceId: (_sourceId: string): object | undefined => undefined };
  }

  /** Opens the room of an invitation, with the user as a guest. */
  async joinAsGuest(_inviteHash: string) {}

  /** Shows a guest in a source. Without rooms there is no such guest, and nothing to do. */
  setGuestSource(_streamId: string, _sourceId: string) {}
}
