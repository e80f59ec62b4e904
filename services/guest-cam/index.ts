import { Service } from 'services/core';

/** Guests whose cameras are sources of a scene. There are no rooms yet. */
export class GuestCamService extends Service {
  /** Opens the room of an invitation, with the user as a guest. */
  async joinAsGuest(_inviteHash: string) {}
}
