/*
 * Keeps the records of a filter condition in the model as an array of id and name pairs and shows
 * them as list entries. A click on the field starts a choice, whose result is merged into the
 * array, and a click on an entry's remove button filters it out. Both ways read the current value
 * first and set a new array.
 */
import { uniqBy } from 'lodash-es';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { getRecordName } from '../../framework/records/record-names';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { pickSeveral } from '../base/pick-several';
import { TarvoField } from '../base/tarvo-field';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    'filter-field': typeof FilterField;
  }
}

interface ChosenRecord {
  id: string;
  name: string;
}

/** The records in a filter condition. */
export class FilterField extends TarvoField {
  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .multienum-list__remove': this.onRemoveClick,
      'click .field': this.onClick,
      ...own,
    });
  }

  override format(value: unknown): unknown {
    return readRecords(value).map(({ id, name }) => ({ key: id, text: name }));
  }

  async onClick(event: JQuery.TriggeredEvent): Promise<void> {
    if (event.isDefaultPrevented() || this.isDisabled()) return;
    await pickSeveral(this, { module: this.def.module, title: app.lang.get('LBL_CHOOSE_ITEMS') });
  }

  override enterChosen(records: TarvoBean[]): void {
    const chosen = records.map((record) => ({ id: record.id, name: getRecordName(record) }));
    // The present records come first and uniqBy keeps the first of each id, so a record that is
    // chosen again keeps its place and stored name.
    this.model.set(this.name, uniqBy([...readRecords(this.model.get(this.name)), ...chosen], 'id'));
  }

  onRemoveClick({ currentTarget }: JQuery.TriggeredEvent): false {
    const removed = currentTarget.closest('[item-id]').getAttribute('item-id');
    const records = readRecords(this.model.get(this.name));
    this.model.set(
      this.name,
      records.filter(({ id }) => id !== removed),
    );
    // With false, jQuery also stops the event, so a surrounding .field doesn't open the choice.
    return false;
  }
}

/**
 * An unset value counts as an empty list. Entries without an id are dropped, and the next change
 * removes them from the model too.
 */
function readRecords(value: unknown): ChosenRecord[] {
  return Array.isArray(value) ? value.filter((record) => record?.id) : [];
}
