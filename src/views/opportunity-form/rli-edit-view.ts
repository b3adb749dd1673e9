import { omit } from 'lodash-es';
import type { FieldDefinitions } from '../../framework/metadata/metadata-types';
import { EditView } from '../edit/edit-view';

/** The form of one revenue line item. Made in the list of an opportunity, it belongs to that, whatever the server says. */
export class RliEditView extends EditView {
  override onAfterRender(): void {
    super.onAfterRender();
    const { bean: owner } = this.model?.link ?? {};
    if (!this.isCreate || owner?.module !== 'Opportunities' || this.model?.get('opportunity_id')) return;
    if (owner.id) this.model?.set('opportunity_id', owner.id);
  }

  /** Together with a new opportunity there is nothing to say of that here. */
  override getFieldsToValidate(): FieldDefinitions {
    const fields = super.getFieldsToValidate();
    return this.options.isPart ? omit(fields, 'opportunity_name') : fields;
  }
}
