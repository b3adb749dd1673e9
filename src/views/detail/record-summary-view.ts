import { TarvoView } from '../../ui/tarvo-view';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'record-summary': typeof RecordSummaryView;
  }
}

/** The fields of a record, to be read. */
export class RecordSummaryView extends TarvoView {
  override _stringType = 'record-summary';
  override className = 'view__record-summary';
}
