import { StaticView } from '../../ui/static-view';
import type { ListState } from '../list/list-state';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'search-box': typeof SearchBoxView;
  }
}

export interface ToggleSearchOptions {
  skipAnimation?: boolean;
  /** Doesn't tell the owner. */
  silent?: boolean;
}

/**
 * The search field of a list. It says "search:toggle" when it opens and closes, and "search:text" with the text
 * when the user has stopped typing.
 */
export class SearchBoxView extends StaticView {
  override _stringType = 'search-box';
  override className = 'view__search-box';

  showSearch(_options: ToggleSearchOptions = {}): void {}

  hideSearch(_options: ToggleSearchOptions = {}): void {}

  /** Reports a text, unless it is the one reported last. */
  search(_text: string): void {}

  getPreparedState(): ListState {
    return {};
  }

  /** Says what is searched, "My accounts" for example. */
  setPlaceholder(_criteria: string): void {}

  /** Empties the field without a word. */
  clearSearch(): void {}

  /** Gives up a search that hasn't started yet. */
  resetSearch(): void {}

  focusSearchBox(): void {}

  showProgress(): void {}

  hideProgress(): void {}
}
