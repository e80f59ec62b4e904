/*
 * Sends a video file to YouTube as a resumable upload. A first request announces texts, type and
 * size, and its answer names the address to which the chunks then go in order. The answer to a
 * chunk steers the loop: 200 or 201 ends it with the video, 308 moves it to the byte YouTube wants
 * next, and another status below 500 rejects. When no usable answer comes, the loop pauses and
 * asks for the position until it gets one. One abort signal links the caller's cancel to these
 * steps.
 */
import { type FileHandle, open } from 'node:fs/promises';
import { extname } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { Inject } from 'services/core';
import type { UserService } from 'services/user';
import { importMimeTypes } from 'util/heavy-libraries';
import { sendRequest, warnOfFailure } from 'util/requests';
import { pauseAfter } from 'util/time';
import { forThisAccount, rethrowIfLoggedOut } from '../account-requests';
import { required } from '../answers';
import { platformRequest } from '../requests';
import type { PrivacyStatus } from './broadcasts';
import { getUploadAddress, type Video } from './data-api';
import { toYoutubeTexts } from './texts';

export interface YoutubeUploadOptions {
  title: string;
  description: string;
  privacyStatus: PrivacyStatus;
}

/**
 * The total is above zero in a report, as an empty file is refused before the first one.
 */
export interface UploadProgress {
  totalBytes: number;
  uploadedBytes: number;
  /** The line is lost, and the upload goes on once it is back. */
  isWaiting?: boolean;
}

export interface YoutubeUpload {
  /** Takes effect after the chunk that is on its way, unless that is the last, and at once while it waits. */
  cancel(): void;
  complete: Promise<Video>;
}

/** YouTube takes only multiples of this size. */
const chunkSize = 262_144;
/** The status that asks for the next chunk. */
const resumeIncomplete = 308;

async function readChunk(file: FileHandle, position: number, size: number) {
  // The explicit position lets the loop read anywhere in the file, also a part that was sent
  // before. A file that has shrunk since its size was taken gives fewer bytes and ends the upload.
  const { buffer, bytesRead } = await file.read(new Uint8Array(size), 0, size, position);
  if (bytesRead === size) return buffer;
  throw new Error(
    `Did not read expected number of bytes from video, Expected: ${size} Actual: ${bytesRead}`,
  );
}

/** Uploads videos of any size to the user's channel, one chunk in memory at a time. */
export class YoutubeUploader {
  @Inject() private userService!: UserService;

  get oauthToken() {
    return this.userService.state.auth?.platforms?.youtube?.token;
  }

  uploadVideo(
    path: string,
    options: YoutubeUploadOptions,
    onProgress?: (progress: UploadProgress) => void,
  ): YoutubeUpload {
    const canceller = new AbortController();
    return {
      // The reason is a plain string, so a canceled upload rejects with that string and not with
      // an Error.
      cancel: () => canceller.abort('The upload was canceled'),
      complete: this.upload(path, options, canceller.signal, onProgress),
    };
  }

  private async upload(
    path: string,
    options: YoutubeUploadOptions,
    signal: AbortSignal,
    onProgress?: (progress: UploadProgress) => void,
  ): Promise<Video> {
    if (!this.oauthToken) throw new Error('No YouTube account is linked');
    const type = (await importMimeTypes()).lookup(extname(path)) || 'application/octet-stream';
    const file = await open(path);
    try {
      const totalBytes = (await file.stat()).size;
      if (totalBytes === 0) throw new Error(`The video ${path} is empty`);
      const report = (uploadedBytes: number, isWaiting = false) =>
        onProgress?.({ totalBytes, uploadedBytes, isWaiting });
      report(0);
      const address = await this.announce(options, type, totalBytes);

      /** Nothing when the line is lost or the server in trouble. `arrived` is for an answer that doesn't say. */
      const put = async (range: string, arrived: number, body?: Uint8Array<ArrayBuffer>) => {
        const headers = {
          'Content-Type': type,
          'Content-Range': `bytes ${range}/${totalBytes}`,
          'X-Upload-Content-Type': type,
        };
        // HTTP counts 308 among the redirects, so it must not be followed: here it asks for more.
        const request = { method: 'PUT', headers, body, redirect: 'manual' } as const;
        try {
          const response = await forThisAccount(sendRequest(address, request));
          if (response.status >= 500) throw response;
          const last = response.headers.get('Range')?.split('-')[1];
          // A Range of bytes=0-262143 gives 262144. Without the header, a chunk counts as arrived
          // in full, and a question means starting again at 0.
          const next = last ? Number(last) + 1 : arrived;
          return { status: response.status, text: await response.text(), next };
        } catch (failure) {
          // A logout ends the upload here, while other failures become undefined and lead to the
          // waiting loop.
          rethrowIfLoggedOut(failure);
          warnOfFailure('The upload to YouTube waits', failure);
          return undefined;
        }
      };

      // There is no step here, as only YouTube's answer moves the start. If it kept half a chunk,
      // the next one begins at that half.
      for (let start = 0; start < totalBytes; ) {
        const end = Math.min(start + chunkSize, totalBytes);
        const chunk = await readChunk(file, start, end - start);
        let answer = await put(`${start}-${end - 1}`, end, chunk);
        const lostAt = performance.now();
        if (!answer) report(start, true);
        while (!answer) {
          // A cancel breaks off this pause, and the catch then throws the cancel's own reason in
          // place of the timer's error.
          const pause = pauseAfter(performance.now() - lostAt);
          await setTimeout(pause, null, { signal }).catch(() => signal.throwIfAborted());
          // Without a chunk it asks how far the upload has got.
          answer = await put('*', 0);
        }

        const { status, text, next } = answer;
        const isDone = status === 200 || status === 201;
        // The answer to a question can also be the final one, if the last chunk arrived but its
        // answer was lost. Its position may then be 0, hence the total.
        report(isDone ? totalBytes : next);
        if (isDone) {
          const video: Video = JSON.parse(text);
          required(video?.id, 'video');
          return video;
        }
        if (status !== resumeIncomplete) {
          throw new Error(`Got unexpected video chunk upload status ${status}`);
        }
        // This comes after the check for the end, so a video that YouTube has already completed is
        // still returned.
        signal.throwIfAborted();
        start = next;
      }
      // Reached when a 308 follows the last chunk and puts the next position at the end of the
      // file.
      throw new Error('YouTube asks for more than the whole video');
    } finally {
      await file.close();
    }
  }

  /** Gives the address that takes the chunks. */
  private async announce(options: YoutubeUploadOptions, type: string, size: number) {
    const { privacyStatus } = options;
    const video: Video = { snippet: toYoutubeTexts(options), status: { privacyStatus } };
    const request = {
      method: 'POST',
      url: getUploadAddress('/videos?part=snippet,status&mine=true&uploadType=resumable'),
      headers: { 'X-Upload-Content-Length': `${size}`, 'X-Upload-Content-Type': type },
      body: JSON.stringify(video),
    };
    const response = await platformRequest<Response>('youtube', request, true, false);
    const text = await response.text();
    const address = response.headers.get('Location');
    if (address) return address;
    console.error(`Got ${response.status} response from YT Upload`, text);
    throw new Error('Did not receive upload location header!');
  }
}
