import { Service } from 'services/core';

/** Follows, tips and the like. None arrives yet, so there is no alert to skip. */
export class RecentEventsService extends Service {
  async skipAlert() {}
}
