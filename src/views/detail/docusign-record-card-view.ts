import { RecordCardView } from './record-card-view';

/** The card of documents that were sent for signature. The available actions depend on their status. */
export class DocuSignRecordCardView extends RecordCardView {
  override getContextFields(): string[] {
    return [...super.getContextFields(), 'status'];
  }
}
