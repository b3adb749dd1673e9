import { sortBy } from 'lodash-es';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import type { FieldOptions } from '../../framework/components/field';
import { getLinkNames } from '../../framework/records/link-names';
import type { MixedBeanCollection } from '../../framework/records/mixed-bean-collection';
import { getRecordName, isNameErased } from '../../framework/records/record-names';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { PickerEntry } from '../../ui/pick';
import { pickSeveral } from '../base/pick-several';
import { CollectionField } from '../collection/collection-field';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    invitees: typeof InviteesField;
  }
}

/** The guests of a call or meeting, from several modules. */
export class InviteesField extends CollectionField {
  override cacheDisabled = true;
  override fieldTag = 'invitees';

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .secondary-btn': this.onSecondaryClick,
      'click .field': this.onClick,
      ...own,
    });
  }

  override initialize(options: FieldOptions): void {
    super.initialize(options);
    const { invitees } = this;
    const [order = 'name'] = String(this.def.order_by ?? 'name').split(':');
    if (!invitees) return;
    invitees.comparator = (record: TarvoBean) => String(record.get(order) ?? '').toLowerCase();
    invitees.sort({ silent: true });
  }

  get invitees(): MixedBeanCollection | undefined {
    return this.model?.getRecords(this.name);
  }

  /** Returns each guest on a form, and their names elsewhere. */
  override format(value: unknown): unknown {
    if (!this.isInput) return super.format(value);
    return this.invitees?.map((record) => ({
      id: record.id,
      module: record.module,
      name: getRecordName(record),
      isNameErased: isNameErased(record),
    }));
  }

  onClick(event: JQuery.TriggeredEvent): void {
    if (!event.isDefaultPrevented() && !this.isDisabled()) this.showModulePicker();
  }

  /** Asks for the module, then for the people to invite. */
  async showModulePicker(): Promise<void> {
    await pickSeveral(this, {
      multiselect: false,
      title: app.lang.get('LBL_CHOOSE_LINK'),
      entries: this.#getModules(),
      next: (chosen) => {
        const module = String(chosen.get('value'));
        const title = app.lang.get('LBL_ASSOC', module, [app.lang.getModuleName(module)]);
        return { module, title, multiselect: true };
      },
    });
  }

  #getModules(): PickerEntry[] {
    const listed = app.metadata.getModuleNames({ filter: 'visible', access: 'list' });
    const modules = this.#getLinks()
      .map(({ module }) => module)
      .filter(
        (module) => listed.includes(module) || (module === 'Users' && app.acl.hasAccess('list', module)),
      );
    const entries = modules.map((module) => {
      return { value: module, label: app.lang.getModuleName(module, { plural: true }), module };
    });
    return sortBy(entries, 'label');
  }

  /** The record's links that hold its guests, with the module of each link. */
  #getLinks(): { link: string; module: string }[] {
    return getLinkNames(this.def.links).map((link) => {
      return { link, module: app.data.getRelatedModule(this.model.module, link) || '' };
    });
  }

  override enterChosen(records: TarvoBean[]): void {
    this.setSelectedInvitees(records);
  }

  /** Adds guests. People from a module without a link can't be invited. */
  setSelectedInvitees(records: TarvoBean[]): void {
    const links = this.#getLinks();
    const invited = records.flatMap((record) => {
      const { module, id } = record;
      const place = links.find((link) => link.module === module);
      if (!place) return [];
      const { _erased_fields } = record.attributes;
      const values = { id, name: getRecordName(record), _module: module, _link: place.link, _erased_fields };
      return [app.data.createBean(module, values)];
    });
    this.invitees?.add(invited);
  }

  onSecondaryClick({ currentTarget }: JQuery.TriggeredEvent): false {
    const id = currentTarget.getAttribute('uid');
    if (id) this.deleteRecord(id);
    return false;
  }

  deleteRecord(id: string): void {
    this.invitees?.remove(id);
  }
}
