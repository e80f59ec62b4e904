import { openAsBlob } from 'node:fs';
import { basename } from 'node:path';
import { jfetch, refuseWebPage } from './requests';

/** A text, or a file of this computer, which goes under its own name. */
export type FormField = [name: string, value: string | { path: string; type?: string }];

/** Posts a multipart form, and gives the parsed answer. Its files are read while they are sent. */
export async function uploadForm<Answer>(
  address: string,
  fields: FormField[],
  headers?: Headers,
): Promise<Answer> {
  const body = new FormData();
  for (const [name, value] of fields) {
    if (typeof value === 'string') body.append(name, value);
    else
      body.append(name, await openAsBlob(value.path, { type: value.type }), basename(value.path));
  }
  // Without the last two, `fetch` keeps all that it has sent, for a redirect.
  const request = { method: 'POST', headers, body, redirect: 'error', window: null } as const;
  return refuseWebPage(await jfetch<Answer>(address, request));
}
