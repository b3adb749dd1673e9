import { RecordCardView } from './record-card-view';

/** The card of documents that were sent for a signature: what can be done with them depends on their status. */
export class DocuSignRecordCardView extends RecordCardView {
  override getContextFields(): string[] {
    return [...super.getContextFields(), 'status'];
  }
}
