import { getServiceInstance } from 'services/core';
import { getPlatformService, type PlatformName } from 'services/platforms';
import { withoutSecrets } from 'services/secrets/hide-in-log';
import type { StreamingService } from '../streaming-service';
import { errorTypes, type StreamErrorType } from './error-types';

interface RejectedRequest {
  url?: string;
  status?: number;
  statusText?: string;
  platform?: PlatformName;
}

/** A stream error as the state holds it. */
export interface StreamErrorRecord extends RejectedRequest {
  type: StreamErrorType;
  message: string;
  details: string;
}

/** The one failure of going live. Who catches it may give it a more exact `type`. */
export class StreamError extends Error implements StreamErrorRecord {
  url?: string;
  status?: number;
  statusText?: string;
  platform?: PlatformName;

  static create(type: StreamErrorType, request: RejectedRequest = {}, details = '') {
    if (!Object.hasOwn(errorTypes, type)) throw new Error(`Unknown type of stream error: ${type}`);
    return new StreamError(type, details, request);
  }

  private constructor(
    public type: StreamErrorType,
    public details: string,
    { url, status, statusText, platform }: RejectedRequest,
  ) {
    super(errorTypes[type].message);
    this.status = status;
    this.statusText = statusText;
    this.platform = platform ?? findPlatformOf(url);
    this.url = this.platform === 'youtube' ? '' : url;
  }

  getModel() {
    return { type: this.type, message: this.message, details: this.details };
  }
}

function findPlatformOf(url?: string): PlatformName | undefined {
  if (!url) return undefined;
  const { linkedPlatforms } = getServiceInstance<StreamingService>('StreamingService').views;
  return linkedPlatforms.find(platform => {
    // Empty for a platform that is reached through the maker's API.
    const apiBase = getPlatformService(platform)?.apiBase;
    return apiBase && url.startsWith(apiBase);
  });
}

export const createStreamError = StreamError.create;

export function throwStreamError(...args: Parameters<typeof createStreamError>): never {
  throw createStreamError(...args);
}

const clean = <Text>(text: Text) => (typeof text === 'string' ? withoutSecrets(text) : text);

/** Plain, as JSON would leave out the message of an error; and free of what a server has echoed. */
export function toErrorRecord(error: StreamErrorRecord): StreamErrorRecord {
  const { type, message, details, url, status, statusText, platform } = error;
  return {
    type,
    message: clean(message),
    details: clean(details),
    url: clean(url),
    status,
    statusText: clean(statusText),
    platform,
  };
}
