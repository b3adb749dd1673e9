import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { dropDirectionMarks } from '../../framework/utils/text';
import { StaticView } from '../../ui/static-view';
import type { TarvoViewOptions } from '../../ui/tarvo-view';
import { afterTap } from '../../ui/touch/after-tap';
import type { ClearedByButton } from '../../ui/touch/clear-inputs';
import type { ListState } from '../list/list-state';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'search-box': typeof SearchBoxView;
  }
}

export interface ToggleSearchOptions {
  skipAnimation?: boolean;
  /** Don't fire an event. */
  silent?: boolean;
}

/**
 * The search field of a list. It fires "search:toggle" when it opens and closes, "search:typing" while the user types,
 * and "search:text" with the text when they stop.
 */
export class SearchBoxView extends StaticView {
  override _stringType = 'search-box';
  override template = 'search-box';
  override className = 'view__search-box';
  placeholder = '';
  /** The last text that was reported. */
  _searchText = '';
  #timer = 0;
  #isFocused = false;
  /** The button that has opened the field. */
  #opener: Element | null = null;

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'input .search-query': this.#searchSoon,
      'keyup .search-query': this.#searchSoon,
      'change .search-query': this.onChange,
      'submit form': this.onSubmit,
      'focusin .search-query': this.#watchTouches,
      'focusout .search-query': this.#ignoreTouches,
      'click .search__cancel-btn': () => this.onCancelSearch(),
      ...own,
    });
  }

  override initialize(options: TarvoViewOptions): void {
    super.initialize(options);
    this.placeholder = app.lang.get('LBL_MOBILE_SEARCH');
  }

  get #input(): HTMLInputElement | null {
    return this.el.querySelector('.search-query');
  }

  // Opening and closing

  showSearch(options: ToggleSearchOptions = {}): void {
    this.#opener = document.activeElement;
    this.#toggle(true, options);
    this.hideProgress();
    this.focusSearchBox();
    if (!options.silent) this.trigger('search:toggle', true);
  }

  hideSearch(options: ToggleSearchOptions = {}): void {
    this.#toggle(false, options);
    if (!options.silent) this.trigger('search:toggle', false);
  }

  #toggle(isOpen: boolean, { skipAnimation = false }: ToggleSearchOptions): void {
    this.$('.view__search')
      .toggleClass('show-search', isOpen)
      .toggleClass('view__search--still', skipAnimation);
  }

  focusSearchBox(): void {
    this.#input?.focus();
  }

  /** Names the searched records in the placeholder, for example "My accounts". */
  setPlaceholder(criteria: string): void {
    this.placeholder = app.lang.get('LBL_MOBILE_SEARCH_PLACEHOLDER', undefined, { searchCriteria: criteria });
    this.$('.search-query').attr({ placeholder: this.placeholder, 'aria-label': this.placeholder });
  }

  // Searching

  /** Reports a text unless it equals the last reported one. */
  search(text: string): void {
    const searchText = readText(text);
    if (searchText === this._searchText) return;
    this._searchText = searchText;
    this.showProgress();
    this.trigger('search:text', searchText);
  }

  /** Shows the text of an earlier search without searching again. */
  restoreSearch(text: string): void {
    if (text === this._searchText) return;
    this._searchText = text;
    this.$('.search-query').val(text);
    this.#toggle(true, { skipAnimation: true });
  }

  getPreparedState(): ListState {
    return this._searchText ? { searchQuery: this._searchText } : {};
  }

  /** The user has typed text that will be reported after a short delay. */
  get isSearchNear(): boolean {
    return this.#timer > 0 && readText(this.#input?.value) !== this._searchText;
  }

  /** Waits until the user stops typing. */
  #searchSoon(): void {
    this.resetSearch();
    this.#timer = window.setTimeout(() => this.search(this.#input?.value ?? ''), app.config.ui.searchDelay);
    this.trigger('search:typing');
  }

  /** Searches without waiting for more text. */
  searchNow(): void {
    this.resetSearch();
    this.search(this.#input?.value ?? '');
  }

  /** Cancels a search that hasn't started yet. */
  resetSearch(): void {
    clearTimeout(this.#timer);
    this.#timer = 0;
  }

  /** Clears the field without firing an event. */
  clearSearch(): void {
    this.resetSearch();
    this._searchText = '';
    this.$('.search-query').val('');
  }

  onChange(_event: JQuery.TriggeredEvent, cleared?: ClearedByButton): void {
    if (cleared?.triggeredByClearField) this.resetSearch();
    else this.#searchSoon();
  }

  /** Enter hides the phone's keyboard to make room for the results. */
  onSubmit(event: JQuery.SubmitEvent): void {
    event.preventDefault();
    this.#input?.blur();
    this.#searchSoon();
  }

  onCancelSearch(): void {
    this.#input?.blur();
    this.$('.search-query').val('');
    this.#searchSoon();
    this.hideSearch();
    if (this.#opener instanceof HTMLElement) this.#opener.focus();
  }

  showProgress(): void {
    this.$el.addClass('in-progress');
  }

  hideProgress(): void {
    this.$el.removeClass('in-progress');
  }

  // Touches outside the box hide the phone's keyboard

  readonly #onTouch = ({ target }: Event) => {
    const isInside = target instanceof Element && target.closest('.view__search-box');
    if (!isInside) this.#input?.blur();
  };

  #watchTouches(): void {
    this.#isFocused = true;
    document.addEventListener('touchstart', this.#onTouch);
    const isInListPane = Boolean(this.el.closest('#content'));
    document.body.classList.toggle('body--search-onfocus', isInListPane);
  }

  #ignoreTouches(): void {
    document.removeEventListener('touchstart', this.#onTouch);
    this.#isFocused = false;
    // On a tablet, the record appears beside the list again. A tap on the list must not hit it.
    afterTap(() => {
      if (!this.#isFocused) document.body.classList.remove('body--search-onfocus');
    });
  }

  // Life on the screen

  override onAfterShow(): void {
    super.onAfterShow();
    this.hideProgress();
  }

  override onDetachFromDom(): void {
    this.#ignoreTouches();
    super.onDetachFromDom();
  }

  protected override _dispose(): void {
    this.resetSearch();
    this.#ignoreTouches();
    super._dispose();
  }
}

function readText(typed = ''): string {
  return dropDirectionMarks(typed).trim();
}
