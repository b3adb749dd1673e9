import { isOnline } from '../../app/utils/connection';
import type { BulkAnswer } from '../../framework/api/bulk-queue';
import { buildBulkRequest } from '../../framework/api/bulk-request';
import type { RequestHandle } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import type { GlobalEvents } from '../../framework/components/component';
import type { DomEvents } from '../../framework/components/element-owner';
import { TarvoView } from '../../ui/tarvo-view';
import { DragAndDropReorder, type ReorderableView } from '../../ui/touch/drag-and-drop-reorder';
import { getRelatedEntries, type RelatedEntry, readCount, sortByLinks } from './related-entries';
import { relatedModulesOrder } from './related-modules-order';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'related-records': typeof RelatedRecordsView;
  }
}

declare module '../../ui/component-actions' {
  interface ComponentActions {
    /** Records of a module were deleted, or the user may no longer see them. */
    'app:access:error': { module?: string };
  }
}

/** The groups of related records with their numbers, in the user's order. */
export class RelatedRecordsView extends TarvoView implements ReorderableView<RelatedEntry> {
  override _stringType = 'related-records';
  override className = 'view__related-records';
  relatedList: RelatedEntry[] = [];
  /** The numbers are loading. The user can't drag entries until they arrive. */
  isLoading = false;
  isLoaded = false;
  #request?: RequestHandle;
  #hasOpenedList = false;
  /** The server hasn't told the numbers. They load as soon as the connection is back. */
  #lacksNumbers = false;
  readonly #reorder = new DragAndDropReorder<RelatedEntry>({
    view: this,
    getItems: () => this.relatedList,
    item: 'related-item',
    clone: 'area--clone',
    scroll: 'related-list',
    toggleScrollAreas: true,
  });

  override events(own?: DomEvents): DomEvents {
    const noteList = () => {
      this.#hasOpenedList = true;
    };
    return super.events({ ...this.#reorder.events, 'click .related-item__link': noteList, ...own });
  }

  override globalEvents(): GlobalEvents {
    return { ...super.globalEvents(), 'network:changed': () => this.#loadMissing() };
  }

  override onBeforeRender(): void {
    super.onBeforeRender();
    const { module = '' } = this;
    // Read the entries only now, because users often leave a record without opening this tab.
    const entries = this._rendered ? this.relatedList : getRelatedEntries(module, this.model?.id ?? '');
    this.relatedList = sortByLinks(entries, relatedModulesOrder.getItems(module));
  }

  override onAfterRender(): void {
    super.onAfterRender();
    this.#drawNumbers();
  }

  /** Colleagues change the number, too. The user has seen the present one in the list. */
  override onAfterShow(): void {
    super.onAfterShow();
    if (this.#hasOpenedList) this.loadData();
    else this.#loadMissing();
    this.#hasOpenedList = false;
  }

  onItemsOrderChanged(entries: RelatedEntry[]): void {
    relatedModulesOrder.saveItems(entries, this.module ?? '');
  }

  // Numbers

  /** Loads all numbers in one request. The entries work without them, so the caller doesn't wait. */
  override async loadData(): Promise<void> {
    this.abortActiveRequests();
    if (!app.supportedFeatures.bulkApi || !this.relatedList.length) return;
    this.#lacksNumbers = !isOnline();
    if (this.#lacksNumbers) {
      this.#hideNumbers();
      return;
    }
    const entries = this.relatedList;
    this.#setLoading(true);
    this.#request = app.api.bulk(
      { requests: entries.map((entry) => this.#buildRequest(entry)) },
      {
        success: (answers) => {
          this.#setLoading(false);
          this.#showNumbers(entries, answers);
        },
        // The entries work without numbers too.
        error: () => {
          this.#lacksNumbers = true;
          this.#setLoading(false);
        },
      },
    );
  }

  #loadMissing(): void {
    if (this.#lacksNumbers && isOnline()) this.loadData();
  }

  get #limit(): number {
    return app.config.fetchLimit.bulkQueryRelatedRecords;
  }

  #buildRequest({ context }: RelatedEntry) {
    return buildBulkRequest({
      module: this.module ?? '',
      attributes: { id: this.model?.id, link: context.link },
      params: { fields: 'id' },
      limit: this.#limit,
    });
  }

  #setLoading(isLoading: boolean): void {
    this.isLoading = isLoading;
    this.isLoaded ||= !isLoading;
    this.$el.toggleClass('related-records--loading', isLoading);
    if (!isLoading) this.#request = undefined;
  }

  /** The numbers may be outdated, because the user can add records without a connection. */
  #hideNumbers(): void {
    for (const entry of this.relatedList) entry.showCount = false;
    this.#drawNumbers();
  }

  #showNumbers(entries: RelatedEntry[], answers: BulkAnswer[]): void {
    for (const [index, entry] of entries.entries()) {
      const answer = answers[index] ?? { contents: undefined };
      const { recordsCount: former } = entry;
      Object.assign(entry, readCount(answer, this.#limit));
      if (entry.recordsCount !== former) this.#updateList(entry);
      entry.showCount = entry.recordsCount !== undefined;
      if (answer.status === 403 || answer.status === 404) {
        this.propagateComponentAction({ name: 'app:access:error', options: { module: entry.module } });
      }
    }
    // The server doesn't have the record itself: not yet, or no longer. Its screen says so when it loads.
    if (answers.length && answers.every(({ status }) => status === 404)) {
      this.#hideNumbers();
      this.model?.fetch({ backgroundSync: true });
    } else {
      this.#drawNumbers();
    }
  }

  /** If the app still has the list of these records from an earlier visit, it lacks what the number tells. */
  #updateList({ context: { link } }: RelatedEntry): void {
    const behindLink = { parentModelId: this.model?.id, link };
    app.controller.layoutManager.invalidateLayouts({
      list: { behindLink, loadParams: { isReadAgain: true } },
    });
  }

  /** Adds the numbers without redrawing the list. */
  #drawNumbers(): void {
    if (this.isLoaded) this.$('.area--draggable').attr('data-loaded', '');
    for (const [index, { isEmpty, showCount, recordsCount }] of this.relatedList.entries()) {
      const $item = this.$(`.related-item[data-index="${index}"]`);
      $item.toggleClass('related-item--empty', Boolean(isEmpty));
      $item.find('.related-item__count').text(showCount ? `(${recordsCount})` : '');
    }
  }

  override abortActiveRequests(): boolean {
    const request = this.#request;
    request?.abort();
    return request !== undefined;
  }

  protected override _dispose(): void {
    this.abortActiveRequests();
    super._dispose();
  }
}
