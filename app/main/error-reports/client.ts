import {
  Client,
  createStackParser,
  createTransport,
  type Event,
  type EventHint,
  eventFromMessage,
  eventFromUnknownInput,
  Scope,
  type SeverityLevel,
} from '@sentry/core';
import { nodeStackLineParser } from '@sentry/core/server';
import type { ErrorReport, ReportContext } from 'shell/client/error-reports';
import { sendRequest } from 'util/send-request';

const stackParser = createStackParser(nodeStackLineParser());

async function post(url: string, body: string | Uint8Array) {
  const response = await sendRequest(url, { method: 'POST', body: body as BodyInit });
  await response.body?.cancel();
  const { status, headers } = response;
  return {
    statusCode: status,
    headers: {
      'x-sentry-rate-limits': headers.get('x-sentry-rate-limits'),
      'retry-after': headers.get('retry-after'),
    },
  };
}

/** Where the studio is installed, and on which port its pages are, would only split like reports. */
function shortenFileNames<Report extends Event>(event: Report): Report {
  for (const frame of event.exception?.values?.[0]?.stacktrace?.frames ?? []) {
    frame.filename = frame.filename?.split('/').at(-1);
  }
  return event;
}

/** Speaks to the service that takes error reports, and keeps to its limits. */
export class ReportClient extends Client {
  constructor(dsn: string) {
    super({
      dsn,
      stackParser,
      integrations: [],
      beforeSend: shortenFileNames,
      transport: options => createTransport(options, ({ body }) => post(options.url, body)),
    });
  }

  async eventFromException(exception: unknown, hint?: EventHint) {
    return {
      ...eventFromUnknownInput(this, stackParser, exception, hint),
      level: 'error' as const,
    };
  }

  async eventFromMessage(message: string, level?: SeverityLevel) {
    return eventFromMessage(stackParser, message, level);
  }

  report({ subject, tags, extra }: ErrorReport, release: string, context: ReportContext) {
    const scope = new Scope().setTags(tags).setExtras({ ...extra, platform: context.platform });
    if (context.username) scope.setUser({ username: context.username });
    scope.addEventProcessor(event => ({ ...event, release, platform: 'javascript' }));
    if (typeof subject === 'string') this.captureMessage(subject, 'error', {}, scope);
    else this.captureException(Object.assign(new Error(), subject), {}, scope);
  }
}
