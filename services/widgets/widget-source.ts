/*
 * Gives one widget source its methods: refreshing it, finding its settings service, and making and
 * removing its preview copy. The object keeps the source ID, while the kind and the preview's ID
 * come from the record in the widgets service's state. Making a preview stores its ID there and
 * starts the syncing; removing it undoes both, so the two calls belong in pairs.
 */
import { ExecuteInWorkerProcess, Inject, mutation, ServiceHelper } from 'services/core';
import { FollowedRecord, FromRecord } from 'services/core/from-record';
import type { Source, SourcesService } from 'services/sources';
import { getDefined } from 'util/defined';
import type { WidgetsService } from '.';
import type { WidgetType } from './widgets-data';

export interface WidgetSourceRecord {
  sourceId: string;
  type: WidgetType;
  /** Empty while no settings window shows the widget. */
  previewSourceId: string;
}

/** A source that is a widget. Its settings windows show a copy, so that the stream sees no made-up events. */
@ServiceHelper('WidgetsService')
export class WidgetSource implements Readonly<WidgetSourceRecord> {
  @Inject() private sourcesService!: SourcesService;
  @Inject() private widgetsService!: WidgetsService;

  @FromRecord('state') readonly type!: WidgetType;
  @FromRecord('state') readonly previewSourceId!: string;

  readonly #record: FollowedRecord<WidgetSourceRecord>;

  constructor(readonly sourceId: string) {
    this.#record = new FollowedRecord(() => this.widgetsService.state.widgetSources[sourceId]);
  }

  get state(): WidgetSourceRecord {
    return this.#record.value;
  }

  isDestroyed(): boolean {
    return this.#record.isGone;
  }

  getSource(): Source {
    return getDefined(this.sourcesService.views.getSource(this.sourceId));
  }

  getSettingsService() {
    return this.widgetsService.getWidgetSettingsService(this.type);
  }

  @ExecuteInWorkerProcess()
  refresh() {
    this.getSource().refresh();
  }

  /** Views use `holdPreview` of the service, which also sees to its end. */
  @ExecuteInWorkerProcess()
  createPreviewSource(): Source {
    // The record has room for one preview ID, so a second preview would push out the ID by which
    // the first is removed.
    if (this.previewSourceId) throw new Error('Only one preview source is allowed for widget');
    const source = this.getSource();
    const url = this.widgetsService.getPreviewUrl(this.type);
    // The order matters: the preview address must win over the widget's own `url`, which the
    // spread brings along.
    const settings = { ...source.getSettings(), shutdown: false, url };
    const preview = getDefined(
      this.sourcesService.createSource(source.name, source.type, settings, { isTemporary: true }),
    );
    this.SET_PREVIEW_SOURCE_ID(preview.sourceId);
    this.widgetsService.syncPreviewSource(this.sourceId, preview.sourceId);
    return preview;
  }

  getPreviewSource(): Source | null {
    return this.sourcesService.views.getSource(this.previewSourceId);
  }

  @ExecuteInWorkerProcess()
  destroyPreviewSource() {
    // Stopping the sync and finding the preview both need the stored ID, so it is cleared last.
    // After that `createPreviewSource` can run again.
    this.widgetsService.stopSyncPreviewSource(this.previewSourceId);
    this.getPreviewSource()?.remove();
    this.SET_PREVIEW_SOURCE_ID('');
  }

  @mutation()
  private SET_PREVIEW_SOURCE_ID(previewSourceId: string) {
    // Goes into the record and not into this object, so other helpers for the same source see the
    // preview too.
    this.state.previewSourceId = previewSourceId;
  }
}
