import { TarvoView } from '../../ui/tarvo-view';
import type { ListState } from '../list/list-state';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'tag-panel': typeof TagPanelView;
  }
}

export interface SelectedTag {
  id: string;
  name: string;
  name_lower: string;
  tags__name_lower: string;
}

/** The selection after a tap. Whoever hears of it can cancel it. */
export interface TagFilterChange {
  tags: SelectedTag[];
  cancel: boolean;
}

export interface TagQuery {
  query?: string;
  /** Asks the device alone. */
  skipServerSync?: boolean;
}

/**
 * A row of tags to choose from while the user searches. It says "tagfilter:changed" with a `TagFilterChange`, and
 * "tagpanel:closed".
 */
export class TagPanelView extends TarvoView {
  override _stringType = 'tag-panel';
  override className = 'view__tag-panel';

  /** Finds the tags that begin with a text; the selected ones stay in front. */
  override loadData(_query: TagQuery = {}): Promise<unknown> {
    return Promise.resolve([]);
  }

  getSelectedTags(): SelectedTag[] {
    return [];
  }

  /** Nothing while the device has no connection. */
  getPreparedState(): ListState | null {
    return null;
  }

  resetSelections(_options: { silent?: boolean } = {}): void {}
}
