import { omit } from 'lodash-es';
import type { FieldDefinitions } from '../../framework/metadata/metadata-types';
import { EditView } from '../edit/edit-view';

/**
 * The form for one revenue line item. In the list of an opportunity it always belongs to that opportunity, whatever
 * the server sends.
 */
export class RliEditView extends EditView {
  override onAfterRender(): void {
    super.onAfterRender();
    const { bean: owner } = this.model?.link ?? {};
    if (!this.isCreate || owner?.module !== 'Opportunities' || this.model?.get('opportunity_id')) return;
    if (owner.id) this.model?.set('opportunity_id', owner.id);
  }

  /** Skips the opportunity field when the opportunity itself is new. */
  override getFieldsToValidate(): FieldDefinitions {
    const fields = super.getFieldsToValidate();
    return this.options.isPart ? omit(fields, 'opportunity_name') : fields;
  }
}
