import { Service } from 'services/core';

/** Lets other programs control the studio. It doesn't listen yet. */
export class TcpServerService extends Service {
  listen() {}

  stopListening() {}

  /** Until they are handled again, requests are answered with "busy". */
  stopRequestsHandling() {}

  startRequestsHandling() {}
}
