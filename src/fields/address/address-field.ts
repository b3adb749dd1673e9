import { compact, partition } from 'lodash-es';
import { app } from '../../framework/app';
import type { FieldOptions } from '../../framework/components/field';
import { toViewField } from '../../framework/components/panel-fields';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { TarvoField } from '../base/tarvo-field';
import type { ListText } from '../list-text';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    address: typeof AddressField;
  }
}

/** A postal address, kept in several fields of the record. */
export class AddressField extends TarvoField {
  static override listText?: ListText = (_value, { fields }, record) => joinLine(record, getNames(fields));

  /** A form shows the address as it is: its lines are not entered in one. */
  override initialize(options: FieldOptions): void {
    super.initialize(options);
    if (this.isEdit) this.action = 'disabled';
  }

  /** The names of the fields that hold its lines. */
  get subfields(): string[] {
    return getNames(this.def.fields);
  }

  override getFormattedValue(): unknown {
    return joinAddress(this.model, getNames(this.view.getShownMembers(this.model, this.def.fields)));
  }

  override bindDataChange(): void {
    if (!this.model) return;
    const changes = this.subfields.map((name) => `change:${name}`);
    this.listenTo(this.model, changes.join(' '), this.render);
  }

  override isValueEmpty(): boolean {
    return !this.getFormattedValue();
  }

  /** The lines of an address share their rights; the first one stands for all. */
  override _checkAccessToAction(action: string): boolean {
    const [first = this.name] = this.subfields;
    return app.acl.hasAccessToModel(action, this.model, first);
  }
}

function getNames(fields: (string | { name?: string })[] = []): string[] {
  return compact(fields.map((field) => toViewField(field).name));
}

function getText(record: TarvoBean, name: string): string {
  return String(record.get(name) ?? '');
}

/** The street on the first line, everything else on the second. */
function joinAddress(record: TarvoBean, names: string[]): string {
  const [street, place] = partition(names, (name) => name.includes('street'));
  const join = (line: string[], separator: string) =>
    compact(line.map((name) => getText(record, name))).join(separator);
  return compact([join(street, ', '), join(place, ' ')]).join('\n');
}

/** Everything on one line, with a comma between the parts. A postal code before the town is one with it. */
function joinLine(record: TarvoBean, names: string[]): string {
  const parts = names.map((name, index) => {
    const isBeforeTown = name.includes('postalcode') && names[index + 1]?.includes('city');
    const text = getText(record, name).replace(/\r?\n/g, ', ');
    return text && text + (isBeforeTown ? ' ' : ', ');
  });
  return parts.join('').replace(/,? $/, '');
}
