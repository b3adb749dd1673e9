import type { ActionView, RecordAction } from '../../ui/record-actions/record-action';
import { RecordView } from '../record/record-view';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'record-card': typeof RecordCardView;
  }
}

/** The head of a record's screen: who or what it is, and what can be done at once. */
export class RecordCardView extends RecordView implements ActionView {
  override _stringType = 'record-card';
  override className = 'view__detail';
  /** The actions on show. */
  actionBtns: RecordAction[] = [];

  /** Draws the actions anew. */
  _renderActionButtons(): void {}

  _getAvailableActions(_maxCount?: number): RecordAction[] {
    return [];
  }
}
