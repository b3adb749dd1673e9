import { describeAddress, readAddresses } from '../../fields/email/addresses';
import type { RequestHandle } from '../../framework/api/record-requests';
import type { DomEvents } from '../../framework/components/element-owner';
import type { BeanSource } from '../../framework/records/bean-collection';
import { getRecordName } from '../../framework/records/record-names';
import type { Endpoint } from '../../framework/records/sync-options';
import { TarvoView, type TarvoViewOptions } from '../../ui/tarvo-view';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'popup-list-picker': typeof PopupListPickerView;
  }
}

/** The search term, or records to show as they are. */
export interface PickerQuery {
  records?: BeanSource[];
  [member: string]: unknown;
}

/** Finds the records for a query. */
export type PickerLoader = (query: PickerQuery) => Promise<BeanSource[]>;

export interface PopupListPickerOptions extends TarvoViewOptions {
  /** The element that contains the list. */
  parentEl: HTMLElement;
  initOptions?: TarvoViewOptions['initOptions'] & { getRecords?: () => BeanSource[] | Promise<BeanSource[]> };
}

/** Represents the loader's request. Aborting doesn't stop that request, but its response is ignored. */
function createRequest(): RequestHandle {
  const request = {
    uid: -1,
    aborted: false,
    abort() {
      request.aborted = true;
    },
  };
  return request;
}

/**
 * A short list of results below an input, updated while the user types. The focus stays in the input. Fires "items:change"
 * when the list has other results or none.
 */
export class PopupListPickerView extends TarvoView {
  declare options: PopupListPickerOptions;
  override _stringType = 'popup-list-picker';
  override template = 'popup-list-picker';
  override className = 'popup-list-picker';
  #load: PickerLoader = async () => this.options.initOptions?.getRecords?.() ?? [];

  override initialize(options: PopupListPickerOptions): void {
    super.initialize(options);
    this.el.id = this.cid;
    this.el.role = 'listbox';
    this.updateVisibleState(false);
  }

  override events(own: DomEvents = {}): DomEvents {
    return super.events({ 'click .popup-list-picker__item': this.onItemClick, ...own });
  }

  override bindDataChange(): void {
    if (this.collection) this.listenTo(this.collection, 'sync reset', this.#showResults);
  }

  /** Above an open keyboard, there may be no room below the input. */
  #showResults(): void {
    this.render();
    if (this.items.length) this.el.scrollIntoView({ block: 'nearest' });
    this.trigger('items:change');
  }

  /** The result that the arrow keys have reached. */
  get #marked(): HTMLElement | undefined {
    return this.$('[aria-selected=true]')[0];
  }

  /** Marks the next result or the previous one, from the last to the first. Returns its id in the page. */
  mark(step: 1 | -1): string | undefined {
    const results: (HTMLElement | undefined)[] = this.$('.popup-list-picker__item').get();
    const start = results.indexOf(this.#marked);
    const next = results.at((step > 0 ? start + 1 : Math.max(start, 0) - 1) % results.length);
    this.#marked?.setAttribute('aria-selected', 'false');
    next?.setAttribute('aria-selected', 'true');
    next?.scrollIntoView({ block: 'nearest' });
    return next?.id;
  }

  /** Chooses the marked result. Returns false if there is none. */
  chooseMarked(): boolean {
    const marked = this.#marked;
    marked?.click();
    return Boolean(marked);
  }

  /** The records as the template shows them. */
  get items(): { id?: string; name: string; email: string }[] {
    const records = this.collection?.models ?? [];
    return records.map((record) => {
      const [address = {}] = readAddresses(record.get('email'));
      return { id: record.id, name: getRecordName(record), email: describeAddress(address) };
    });
  }

  setLoader(loader: PickerLoader): void {
    this.#load = loader;
  }

  /** Shows the results. Rejects with the error of the search, and then leaves the list unchanged. */
  override loadData(query: PickerQuery = {}): Promise<void> {
    const { collection } = this;
    if (!collection || query.records) {
      collection?.reset(query.records);
      return Promise.resolve();
    }
    return new Promise((resolve, reject) => {
      let failure: unknown;
      const endpoint: Endpoint = (_method, _collection, _options, callbacks) => {
        const request = createRequest();
        this.#load(query)
          .then(
            (records) => {
              if (request.aborted) return callbacks.abort(request);
              callbacks.success({ records }, request);
            },
            (error) => {
              if (request.aborted) return callbacks.abort(request);
              failure = error;
              callbacks.error(error);
            },
          )
          .finally(() => callbacks.complete(request));
        return request;
      };
      collection.fetch({ endpoint, complete: () => (failure ? reject(failure) : resolve()) });
    });
  }

  /**
   * Opens the list below an element. Inserts the list every time, because its surroundings may have been rendered
   * again. That has also removed its event handlers.
   */
  override show(anchor?: Element): boolean {
    const { parentEl } = this.options;
    if (anchor) {
      const top = anchor.getBoundingClientRect().bottom - parentEl.getBoundingClientRect().top;
      this.$el.css('top', top);
    }
    parentEl.classList.add('has-popup-list');
    parentEl.append(this.el);
    this.delegateEvents();
    if (!this.isVisible()) this.render();
    this.updateVisibleState(true);
    return true;
  }

  /** Hides the list by removing its content. Ignores the response to a search that is still running. */
  override hide(): boolean {
    this.updateVisibleState(false);
    this.collection?.abortFetchRequest();
    this.collection?.reset();
    return true;
  }

  onItemClick(event: JQuery.TriggeredEvent): void {
    event.stopPropagation();
    const record = this.collection?.get(event.currentTarget.dataset.id);
    if (record) this.trigger('item:select', record.attributes);
  }
}
