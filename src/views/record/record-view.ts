import $ from 'jquery';
import { isEmpty, mapValues, omitBy } from 'lodash-es';
import { closeKeyboard } from '../../app/device/close-keyboard';
import { takeFailureText } from '../../app/errors/take-failure-text';
import type { OfflineChange } from '../../app/screens/record-events';
import { isModelSynchronized } from '../../app/utils/records';
import { createRefusal, HttpError } from '../../framework/api/http-error';
import type { RequestMethod } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import type { GlobalEvents } from '../../framework/components/component';
import { isFileType } from '../../framework/metadata/field-types';
import type { ViewField } from '../../framework/metadata/metadata-types';
import { copyAttributes } from '../../framework/records/bean-changes';
import { type Attributes, FROM_SERVER, type Model } from '../../framework/records/model';
import type { SyncSettings } from '../../framework/records/sync-options';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import { ComingValues } from '../../ui/coming-values';
import { SyncView } from '../../ui/sync-view';
import type { TarvoViewOptions } from '../../ui/tarvo-view';

export interface RecordViewOptions extends TarvoViewOptions {
  /** The element, or its selector in the view, that the "record not found" notice covers. */
  overlayTarget?: HTMLElement | string;
}

/** The state of a file that the user has chosen for a field. */
export type FileFieldState = 'preparing' | 'prepared' | 'error';

/** A view of one record. Keeps the record in sync with the other views that show it. */
export class RecordView extends SyncView {
  declare options: RecordViewOptions;
  override _stringType = 'record';
  /** The visible fields that contain a file. */
  fileFields: ViewField[] = [];
  overlayIsShown = false;
  /** The last update from another view has changed the record. */
  _isModelUpdated = false;

  override initialize(options: RecordViewOptions): void {
    super.initialize(options);
    if (!this.model) return;
    // It has to hear of an answer before the views do.
    ComingValues.of(this.model);
    this.listenTo(this.model, 'sync', this.onDataSyncSuccess);
    this.listenTo(this.model, 'data:sync:error', this.onDataSyncError);
    this.listenTo(this.model, 'data:sync:complete', this.onDataSyncComplete);
  }

  updateFileFields(): void {
    this.fileFields = this.displayFields.filter(({ type }) => isFileType(type));
  }

  override onBeforeRender(): void {
    super.onBeforeRender();
    this.updateFileFields();
    if (this.model) this.model.dataFetched = false;
  }

  override onAfterRender(): void {
    super.onAfterRender();
    this.#listenToFileFields();
  }

  #listenToFileFields(): void {
    const names = this.fileFields.map(({ name }) => name);
    for (const field of this.fields.values()) {
      if (!names.includes(field.name)) continue;
      this.listenTo(field, 'file:field:change', (data: unknown, state: FileFieldState) =>
        this._onFileFieldChange(field.def, data, state),
      );
      this.listenTo(field, 'file:field:clear', () => this._onFileFieldClear(field.def));
    }
  }

  /** Called when the user chooses a file for a field. */
  _onFileFieldChange(_field: ViewField, _data: unknown, _state: FileFieldState): void {}

  /** Called when the user removes the file of a field. */
  _onFileFieldClear(_field: ViewField): void {}

  // The "record not found" notice

  /** Each view has its own key, because a cached screen may show the notice for the same record. */
  getOverlayKey(): string {
    return `${this.action}-${this.model?.id}-${this.cid}`;
  }

  /** The whole screen, if the view is only a part of it, which may not have been drawn yet. */
  get overlayTarget(): HTMLElement {
    const { overlayTarget } = this.options;
    const chosen = typeof overlayTarget === 'string' ? this.$(overlayTarget).get(0) : overlayTarget;
    return chosen ?? this.el;
  }

  get #$covered(): JQuery {
    return $(this.overlayTarget);
  }

  /**
   * Covers the view when the record no longer exists or the user has no access. Other errors leave the view
   * unchanged.
   */
  showRecordOverlay(record: TarvoBean, error: HttpError): void {
    const hadFocus = this.overlayTarget.contains(document.activeElement);
    // The title of the screen keeps the focus, so that a screen reader reads it.
    if (hadFocus) closeKeyboard();
    const label = getMissingLabel(record, error);
    if (!label) return;
    // The notice appears in place of the record, so no alert is needed.
    takeFailureText();
    // The reason may have changed.
    if (this.overlayIsShown) this.hideRecordOverlay();
    if (error.isNotStored) this.listenTo(app.events, 'network:changed', this.#loadAgain);
    this.overlayIsShown = true;
    app.overlayManager.show(this.getOverlayKey(), {
      template: 'overlay-record',
      $appendTo: this.#$covered.addClass('covered-record'),
      templateOptions: { message: app.lang.get(label) },
    });
    if (hadFocus) this.#$covered.find('.overlay-record__message').trigger('focus');
  }

  /** The device doesn't have the record, but the server may be in reach again. Errors arrive as an event. */
  readonly #loadAgain = () => this.loadData({ forceFetch: true }).catch(() => {});

  hideRecordOverlay(): void {
    this.overlayIsShown = false;
    this.stopListening(app.events, 'network:changed', this.#loadAgain);
    this.#$covered.removeClass('covered-record');
    app.overlayManager.hide(this.getOverlayKey());
  }

  // Syncing the record

  override bindViewSyncListener(): void {
    if (this.model) this.listenTo(this.model, 'sync', this.publishModelSyncData);
  }

  override unbindViewSyncListener(): void {
    if (this.model) this.stopListening(this.model, 'sync', this.publishModelSyncData);
  }

  /** Sends loaded data to the other views. */
  publishModelSyncData(record: Model, responseData: unknown, options?: SyncSettings): void {
    this.publishSyncData(copyAttributes(record.attributes), null, { ...options, responseData });
  }

  /** Receives another view's data of the record, which can be part of a list. */
  override receiveSyncData(
    data: Attributes | Attributes[],
    error?: unknown,
    options: SyncSettings = {},
  ): void {
    this._isModelUpdated = false;
    const { model } = this;
    if (!error && options.method === 'delete') this.#dropPart(membersOf(data).id);
    const found = [data].flat().find(({ id }) => id && id === model?.id);
    if (!model || !found) return;
    // A search across several modules returns only some fields of each record.
    const values = options.module_list?.length ? omitBy(found, isEmpty) : found;
    if (isModelSynchronized({ attributes: copyAttributes(model.attributes) }, values)) return;
    model.set(values, FROM_SERVER);
    this._isModelUpdated = true;
  }

  /** A deleted record can be listed in a field of this one, such as an attachment. */
  #dropPart(id: unknown): void {
    const { model } = this;
    for (const name of Object.keys(model?.getCollectionFields(model.attributes) ?? {})) {
      // With a method it doesn't count as a change by the user.
      model?.getRecords(name)?.remove(String(id), { method: 'delete' });
    }
  }

  onDataSyncSuccess(_record: Model, _answer: unknown, _options?: SyncSettings): void {
    if (this.overlayIsShown) this.hideRecordOverlay();
  }

  /** Makes all views stop showing a missing record. The code that saves a record handles failed saves. */
  onDataSyncError(method: RequestMethod, _options: SyncSettings, error: unknown): void {
    if (method !== 'read' || !this.model || !(error instanceof HttpError)) return;
    this.showRecordOverlay(this.model, error);
    if (!app.error.isAccessError(error)) return;
    this.publishSyncData(this.model.toJSON(), error);
    this._clearModel();
  }

  onDataSyncComplete(_method: RequestMethod, _options: SyncSettings, _result: unknown): void {}

  override globalEvents(): GlobalEvents {
    return { ...super.globalEvents(), 'offline:data:updated': this.onStoredRecordChange };
  }

  protected readonly onStoredRecordChange = (change: OfflineChange): void => {
    const { model } = this;
    if (!model?.id || change.isCollection || change.id !== model.id) return;
    if (change.action === 'delete') {
      const { status = 404 } = change;
      // The header listens too: a record that is gone can't be saved.
      model.trigger('data:sync:error', 'read', {}, createRefusal(status));
    } else this.readStoredRecord(change);
  };

  /** Called when the device has stored another version of the record. One that couldn't be loaded may only be on the server. */
  readStoredRecord(_change: OfflineChange): unknown {
    return this.model?.fetch({ params: { skipServerSync: this.model.has('date_modified') } });
  }

  /** Clears the record, except for its id. */
  _clearModel(): void {
    const { id, ...values } = this.model?.attributes ?? {};
    // A change event only fires for values that differ from the given ones, so pass undefined.
    this.model?.set(
      mapValues(values, () => undefined),
      { unset: true },
    );
  }

  protected override _dispose(): void {
    if (this.overlayIsShown) this.hideRecordOverlay();
    super._dispose();
  }
}

/** The text shown in place of the record. Undefined when its request failed for another reason. */
function getMissingLabel(record: TarvoBean, error: HttpError): string | undefined {
  if (error.isNotStored) return 'ERR_MOBILE_RECORD_NOT_STORED';
  if (error.isGone && record.link) return 'LBL_RELATED_RECORD_NOT_FOUND';
  return error.isOutOfReach ? 'LBL_RECORD_NOT_FOUND' : undefined;
}
