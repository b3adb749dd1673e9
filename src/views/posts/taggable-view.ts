import { debounce, escapeRegExp } from 'lodash-es';
import type { LeaveQuestion } from '../../app/screens/leave-check';
import { isOnline } from '../../app/utils/connection';
import { toggleKeyboardOverlayFix } from '../../app/utils/keyboard-overlay-fix';
import { getModuleColorClass } from '../../app/utils/modules';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { LatestLoad } from '../../framework/utils/latest-load';
import { StaticView } from '../../ui/static-view';
import type { ScreenData, TarvoViewOptions } from '../../ui/tarvo-view';
import { getPlaceOnTop } from '../drafts/draft-place';
import { LeaveGuard } from '../drafts/leave-guard';
import { findCaret } from './find-caret';
import { findRecords, type Match } from './find-records';
import { PostDraft } from './post-draft';
import { findSearchTerm, type SearchTerm } from './search-term';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    taggable: typeof TaggableView;
  }
}

export interface TaggableOptions extends TarvoViewOptions {
  data?: ScreenData & { draft?: PostDraft };
}

/** Milliseconds after the last key before the search for a name starts. */
const SEARCH_DELAY = 600;

/**
 * The screen for writing a post or a comment. "@" finds colleagues to mention, "#" finds records to refer to. Save
 * sets the text as `value` and `tags` on the context's record, and triggers "save" on it; the code that opened the
 * screen does the rest. If the record has a `post`, the screen only shows that.
 */
export class TaggableView extends StaticView {
  declare options: TaggableOptions;
  override _stringType = 'taggable';
  override template = 'taggable';
  override className = 'view__taggable';
  readonly #leaveGuard = new LeaveGuard(this);
  #draft!: PostDraft;
  /** The text has become longer, or the keyboard or the list of names leaves it less space. */
  readonly #sizes = new ResizeObserver(() => this.#showCaret());
  readonly #search = new LatestLoad();
  readonly #searchSoon = debounce((term: SearchTerm) => this.#findMatches(term), SEARCH_DELAY);
  #term?: SearchTerm;
  /** The search term whose results the list shows. */
  #answered?: SearchTerm;
  #matches: Match[] = [];

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'input .taggable__input': this.onInput,
      'click .taggable__match': this.onSearchResultClick,
      ...own,
    });
  }

  override initialize(options: TaggableOptions): void {
    super.initialize(options);
    this.#draft = options.data?.draft ?? new PostDraft();
    this.#draft.isOpen = true;
    this.#draft.comeBack();
    this.#leaveGuard.start();
    toggleKeyboardOverlayFix({ isEnabled: true, inputSelector: '.view__taggable' });
  }

  /** A comment to show without editing. */
  get post(): unknown {
    return this.model?.get('post');
  }

  get #text(): PostDraft['text'] {
    return this.#draft.text;
  }

  get #input(): HTMLTextAreaElement | null {
    return this.el.querySelector('.taggable__input');
  }

  /** The record that the post is about. A comment gets it from its post. */
  get #subject(): { module?: string; id?: string } {
    const { model } = this;
    const owner = model?.link?.bean;
    if (!owner) return { module: model?.module, id: model?.id };
    const { parent_type, parent_id } = owner.attributes;
    return {
      module: parent_type ? String(parent_type) : undefined,
      id: parent_id ? String(parent_id) : undefined,
    };
  }

  override onAfterRender(): void {
    super.onAfterRender();
    this.#write(this.#text.text.length);
    this.#drawHighlights();
    this.#sizes.disconnect();
    for (const part of this.$('.taggable__paper, .taggable__highlights').get()) this.#sizes.observe(part);
  }

  override onAfterShow(): void {
    super.onAfterShow();
    this.#input?.focus();
  }

  // Writing

  onInput(): void {
    const input = this.#input;
    if (!input) return;
    const caret = this.#text.edit(input.value);
    if (caret !== undefined) this.#write(caret);
    this.#drawHighlights();
    const isSelecting = input.selectionStart !== input.selectionEnd;
    this.#term = isSelecting ? undefined : findSearchTerm(input.value, input.selectionStart);
    this.#search.drop();
    this.#searchSoon.cancel();
    if (this.#term && this.#isAnswered(this.#term)) return;
    // A tap must not mention somebody who was found for another text.
    this.#closeList();
    if (this.#term) this.#searchSoon(this.#term);
  }

  /** Updates the input with the current text, and restores the caret. */
  #write(caret: number): void {
    const input = this.#input;
    if (!input) return;
    input.value = this.#text.text;
    input.setSelectionRange(caret, caret);
  }

  /** Renders the same text behind the input, with colored names. */
  #drawHighlights(): void {
    const nodes = this.#text.pieces.map(({ text, record }) => {
      if (!record) return text;
      const mark = document.createElement('mark');
      mark.className = getModuleColorClass(record.module);
      mark.textContent = text;
      return mark;
    });
    // The browser only shows an empty last line if something follows it.
    this.el.querySelector('.taggable__highlights')?.replaceChildren(...nodes, '\n');
  }

  /** Scrolls to the line that is being typed. */
  #showCaret(): void {
    const [paper, copy] = this.$('.taggable__paper, .taggable__highlights').get();
    if (!paper || !copy || !this.#input) return;
    const view = paper.getBoundingClientRect();
    const line = findCaret(copy, this.#input.selectionEnd);
    paper.scrollTop += Math.min(line.top - view.top, Math.max(0, line.bottom - view.bottom));
  }

  // Finding names

  /** If the first letters have no results, more letters won't have any either. */
  #isAnswered({ offset, trigger, term }: SearchTerm): boolean {
    const last = this.#answered;
    if (last?.offset !== offset || last.trigger !== trigger) return false;
    return last.term.trim() === term.trim() || (!this.#matches.length && term.startsWith(last.term));
  }

  async #findMatches(term: SearchTerm): Promise<void> {
    if (this.disposed || !isOnline()) return;
    // If there are no results, the user just continues writing.
    const matches = await this.#search.run(() => findRecords(term, this.#subject)).catch(() => undefined);
    if (!matches || this.disposed) return;
    this.#answered = term;
    this.#matches = matches;
    this.#drawMatches(term);
  }

  #drawMatches({ term }: SearchTerm): void {
    const hits = new RegExp(`(${escapeRegExp(term.trim())})`, 'i');
    const matches = this.#matches.map((match) => ({
      ...match,
      // Every second part matches the typed text.
      parts: match.name.split(hits).map((text, index) => ({ text, isHit: index % 2 === 1 })),
    }));
    this.$('.taggable__matches').html(app.template.render('taggable-matches', { matches }));
    this.$el.toggleClass('show-dropdown', matches.length > 0);
  }

  #closeList(): void {
    this.#answered = undefined;
    this.#matches = [];
    this.$el.removeClass('show-dropdown');
  }

  onSearchResultClick(event: JQuery.ClickEvent): void {
    const match = this.#matches[Number(event.currentTarget.dataset.index)];
    const term = this.#term;
    if (!match || !term || match.hasNoAccess) return;
    const { module, id, name } = match;
    this.#text.insert(term, { module, id, name });
    this.#write(term.offset + name.length);
    this.#drawHighlights();
    this.#closeList();
    this.#input?.focus();
  }

  // Saving

  onHeaderSaveClick(): boolean {
    this.save();
    return true;
  }

  save(): void {
    const { value, tags } = this.#text.toPost();
    this.model?.set({ tags }, { silent: true });
    this.model?.set({ value });
    this.model?.trigger('save');
  }

  // Leaving

  hasUnsavedChanges(): boolean {
    const { isBlank, isOnItsWay } = this.#draft;
    return !isBlank && !isOnItsWay;
  }

  discardChanges(): void {
    this.#draft.end();
  }

  describeDraft(): ReturnType<PostDraft['describe']> | undefined {
    const place = getPlaceOnTop(this);
    return place && this.hasUnsavedChanges() ? this.#draft.describe(place) : undefined;
  }

  keepChanges(): void {
    const place = getPlaceOnTop(this);
    if (place) this.#draft.keep(place);
  }

  onBeforeLeave(question: LeaveQuestion): void {
    this.#leaveGuard.answer(question);
  }

  /** Keeps the screen open while the text is being saved. */
  setBusy(isBusy: boolean): void {
    this.#leaveGuard.setBusy(isBusy);
  }

  protected override _dispose(): void {
    this.#leaveGuard.end();
    this.#draft.isOpen = false;
    toggleKeyboardOverlayFix({ isEnabled: false });
    this.#sizes.disconnect();
    this.#searchSoon.cancel();
    this.#search.drop();
    super._dispose();
  }
}
