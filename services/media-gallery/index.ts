import { access, constants } from 'node:fs/promises';
import { dirname } from 'node:path';
import { Inject, Service } from 'services/core';
import type { UrlService } from 'services/hosts';
import { $t } from 'services/i18n';
import type { UserService } from 'services/user';
import type { WindowsService } from 'services/windows';
import { askDisk, statUserFile } from 'util/ask-disk';
import { downloadFile } from 'util/download';
import { authorizedHeaders, jfetch, sendRequest } from 'util/requests';
import { type FormField, uploadForm } from 'util/upload';
import { v4 as uuid } from 'uuid';
import {
  describeUpload,
  type GalleryFile,
  type GalleryFilter,
  type GalleryInfo,
  getContentType,
  readFiles,
} from './files';

export type { GalleryFile, GalleryFilter, GalleryInfo };

const DEFAULT_MAX_USAGE = 1024 ** 3;
const DEFAULT_MAX_FILE_SIZE = 50 * 1024 ** 2;

interface PickProps {
  filter?: GalleryFilter;
}

/** Files are read while they are sent, which is too late to find that one can't be. */
async function toFormField(path: string): Promise<FormField> {
  await askDisk(dirname(path), () => access(path, constants.R_OK));
  if (!(await statUserFile(path)).isFile()) throw new Error(`${path} is no file`);
  return ['uploads[]', { path, type: getContentType(path) }];
}

/** The user's uploads and the stock files at the maker's service, and the window to pick one. */
export class MediaGalleryService extends Service {
  @Inject() private urlService!: UrlService;
  @Inject() private userService!: UserService;
  @Inject() private windowsService!: WindowsService;

  /** Answers each pick that waits. */
  private readonly promises = new Map<string, (file: GalleryFile) => void>();

  async fetchGalleryInfo(): Promise<GalleryInfo> {
    const [uploads, limits, stock] = await Promise.all([
      this.fetchFiles(),
      this.fetchFileLimits(),
      this.fetchStockMedia(),
    ]);
    const totalUsage = uploads.reduce((sum, { size = 0 }) => sum + size, 0);
    return { files: [...uploads, ...stock], totalUsage, ...limits };
  }

  /** All in one request, or none. */
  async upload(filePaths: string[]): Promise<GalleryInfo> {
    const fields = await Promise.all(filePaths.map(toFormField));
    await uploadForm(this.urlService.getQuillmarchApi('uploads'), fields, this.headers);
    return this.fetchGalleryInfo();
  }

  /** What the service refuses to delete is still in the answer. */
  async deleteFile({ href }: GalleryFile): Promise<GalleryInfo> {
    const address = this.urlService.getQuillmarchApi(`uploads${new URL(href).pathname}`);
    const response = await sendRequest(address, { method: 'DELETE', headers: this.headers });
    await response.body?.cancel();
    return this.fetchGalleryInfo();
  }

  downloadFile(filename: string, { href }: GalleryFile): Promise<void> {
    return downloadFile(href, filename);
  }

  /** Never settles when the user closes the window without a choice. */
  async pickFile(props?: PickProps): Promise<GalleryFile> {
    const promiseId = uuid();
    this.showMediaGallery(promiseId, props);
    return new Promise(resolve => this.promises.set(promiseId, resolve));
  }

  resolveFileSelect(promiseId: string, file: GalleryFile): GalleryFile {
    const resolve = this.promises.get(promiseId);
    if (!resolve) throw new Error(`Nobody waits for the pick ${promiseId}`);
    this.promises.delete(promiseId);
    resolve(file);
    return file;
  }

  showMediaGallery(promiseId: string, props?: PickProps) {
    this.windowsService.showWindow({
      componentName: 'MediaGallery',
      title: $t('Media Gallery'),
      size: { width: 1100, height: 680 },
      preservePrevWindow: true,
      queryParams: { promiseId, ...props },
    });
  }

  private async fetchFiles() {
    return readFiles(await this.read('uploads')).map(describeUpload);
  }

  private async fetchStockMedia() {
    const stock = await this.read<{ audios?: unknown; images?: unknown } | null>(
      'widget/alertbox/stock-media?alerts_panels=true',
    );
    return [...readFiles(stock?.audios), ...readFiles(stock?.images)];
  }

  private async fetchFileLimits() {
    type Answer = { body?: Record<string, unknown> } | null;
    const answer = await this.read<Answer>('user/filelimits').catch(() => null);
    const readLimit = (name: string, otherwise: number) => {
      const limit = Number(answer?.body?.[name] ?? otherwise);
      return Number.isFinite(limit) ? limit : otherwise;
    };
    return {
      maxUsage: readLimit('max_allowed_upload_usage', DEFAULT_MAX_USAGE),
      // The service spells it so.
      maxFileSize: readLimit('max_allowed_upload_fize_size', DEFAULT_MAX_FILE_SIZE),
    };
  }

  private read<Answer>(endpoint: string) {
    const address = this.urlService.getQuillmarchApi(endpoint);
    return jfetch<Answer>(address, { headers: this.headers }, { forceJson: true });
  }

  private get headers() {
    return authorizedHeaders(this.userService.apiToken);
  }
}
