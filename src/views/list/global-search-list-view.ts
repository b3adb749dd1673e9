import { app } from '../../framework/app';
import { FilteredListView } from './filtered-list-view';
import type { InnerListView } from './inner-list-view';

/** Finds records of all modules; shows those that the user has seen lately before anything is typed. */
export class GlobalSearchListView extends FilteredListView {
  override _stringType = 'global-search';
  override isTagsFilterEnabled = true;

  /** The modules that a search goes through. */
  getSearchEnabledModules(): string[] {
    return app.metadata
      .getModuleNames()
      .filter((module) => app.metadata.getModule(module, 'globalSearchEnabled'));
  }

  /** Shows the results of a search, or the records seen lately. */
  toggleSearchList(_showSearch: boolean): void {}

  setActiveView(_list: InnerListView): void {}
}
