import type { SelectedTag } from '../filters/tag-panel-view';
import { SelectionListView } from './selection-list-view';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'tag-selection': typeof TagSelectionView;
  }
}

/** A tag that a record has already. */
export type KnownTag = Pick<SelectedTag, 'id' | 'name' | 'name_lower'>;

/** The tags that begin with what the user types, and a new one of that name. */
export class TagSelectionView extends SelectionListView {
  override _stringType = 'tag-selection';
}
