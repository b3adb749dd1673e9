import type { Subpanel } from '../../framework/metadata/metadata-types';
import { TarvoView } from '../../ui/tarvo-view';
import type { ReorderableView } from '../../ui/touch/drag-and-drop-reorder';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'related-records': typeof RelatedRecordsView;
  }
}

/** A kind of records that belong to the record on show. */
export interface RelatedEntry extends Subpanel {
  /** Not in the server's list, but added by the app. */
  custom?: boolean;
  url?: string;
  /** How many there are, "10+" when there are more than were counted, "!" when they can't be had. */
  recordsCount?: number | string;
  showCount?: boolean;
  isEmpty?: boolean;
}

/** What belongs to a record, with the number of records of each kind, in the user's order. */
export class RelatedRecordsView extends TarvoView implements ReorderableView<RelatedEntry> {
  override _stringType = 'related-records';
  relatedList: RelatedEntry[] = [];
  isLoading = false;

  onItemsOrderChanged(_items: RelatedEntry[]): void {}
}
