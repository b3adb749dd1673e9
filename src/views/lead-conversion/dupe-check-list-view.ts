import { isEmpty, isNil, isPlainObject } from 'lodash-es';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import type { ViewField } from '../../framework/metadata/metadata-types';
import { isNameErased } from '../../framework/records/record-names';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { getFirstPanelFields } from '../../ui/view-field-lists';
import type { InnerListOptions, InnerListView } from '../list/inner-list-view';
import type { ProviderDefinition } from '../list/item-data/list-item-data-provider';
import { AssociateListView, type SelectionOptions } from '../pickers/associate-list-view';

const ITEM = 'lead-conversion-list-item-radio-selector';

/** Number of fields that are always visible. The user can expand the others. */
const HEAD_LENGTH = 3;

/** Possible duplicates for a lead's conversion. The user selects one of them. */
export class DupeCheckListView extends AssociateListView {
  override listItemDataProvider = ITEM;
  override listItemTpl = ITEM;
  override noRecordsTemplate = 'lead-conversion-no-duplicates';
  override isConfigurableListEnabled = false;
  itemFields: ViewField[] = [];

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .dupe-item__toggle': this.#toggleRest,
      'click .dupe-item__edit': this.#edit,
      ...own,
    });
  }

  override initialize(options: InnerListOptions & SelectionOptions): void {
    this.itemFields = getFirstPanelFields(app.metadata.getView(options.module, 'dupecheck-list'));
    super.initialize(options);
  }

  readonly #toggleRest = (event: JQuery.ClickEvent): void => {
    event.preventDefault();
    const item = event.currentTarget.closest('.list-item');
    const isOpen = item.classList.toggle('dupe-item--open');
    event.currentTarget.setAttribute('aria-expanded', String(isOpen));
  };

  readonly #edit = (event: JQuery.ClickEvent): void => {
    event.preventDefault();
    this.trigger('edit:click', this.collection.get(event.currentTarget.closest('.list-item').dataset.id));
  };
}

/** The data of an item. */
export const dupeItemProvider: ProviderDefinition = {
  name: ITEM,
  buildId: (record) => record.id ?? record.cid,
  prepareItemData(record, list) {
    const fields = list instanceof DupeCheckListView ? list.itemFields : [];
    const cells = fields
      .filter((field) => isShown(record, field))
      .flatMap((field) => describe(record, field, list) ?? []);
    return {
      itemId: record.id ?? record.cid,
      view: list,
      headFields: cells.slice(0, HEAD_LENGTH),
      restFields: cells.slice(HEAD_LENGTH),
      links: { showMore: list.collection.length > 1 && cells.length > HEAD_LENGTH, edit: record.isNew() },
    };
  },
};

function isShown(record: TarvoBean, { name = '', type }: ViewField): boolean {
  const erased: unknown = record.get('_erased_fields');
  const isErased =
    type === 'fullname' ? isNameErased(record) : Array.isArray(erased) && erased.includes(name);
  const value = record.get(name);
  return isErased || (isPlainObject(value) ? !isEmpty(value) : !isNil(value) && value !== '');
}

function describe(record: TarvoBean, field: ViewField, list: InnerListView) {
  const cell = list.cells.write(field, record);
  const label = field.label || record.getFieldDefinition(field.name ?? '')?.vname || field.name;
  return cell && { ...cell, label: app.lang.get(label ?? '', record.module) };
}
