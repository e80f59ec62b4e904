import { demand } from '../replies';
import type { Routes } from '../server';

const publicKey = '0123456789abcdef0123456789abcdef';

/** The service that takes error reports and crash dumps. No studio is led here unless a test does so. */
export class ErrorReports {
  readonly events: Record<string, unknown>[] = [];
  /** The fields of each upload, the dump among them. */
  readonly dumps: { upload_file_minidump: File; [field: string]: unknown }[] = [];

  readonly routes: Routes = {
    'POST /api/1/envelope/': request => {
      demand(request.parameter('sentry_key') === publicKey, 'the key of the project');
      const [, item, event] = String(request.bytes)
        .split('\n')
        .map(line => JSON.parse(line));
      demand(item.type === 'event', 'an event');
      this.events.push(event);
      return { id: event.event_id };
    },
    'POST /api/1/minidump/': request => {
      this.dumps.push(request.fields('multipart', 'upload_file_minidump', 'prod'));
      return {};
    },
  };

  /** An environment of the stand-in, with the addresses of this service in its table. */
  leadHere({ TARVO_HOSTS }: { TARVO_HOSTS: string }) {
    const table = JSON.parse(TARVO_HOSTS);
    const errorReportDsn = `http://${publicKey}@${table.quillmarch}/1`;
    const crashReportUrl = `http://${table.quillmarch}/api/1/minidump/`;
    return { TARVO_HOSTS: JSON.stringify({ ...table, errorReportDsn, crashReportUrl }) };
  }
}
