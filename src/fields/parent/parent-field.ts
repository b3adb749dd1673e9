import { sortBy } from 'lodash-es';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import type { FieldSettings } from '../../framework/components/field-settings';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { type PickerEntry, type PickOptions, pick } from '../../ui/pick';
import { getCurrentField } from '../base/current-field';
import { TarvoField } from '../base/tarvo-field';
import { toChoices } from '../enum/choices';
import { type ListText, toPlainText } from '../list-text';
import { buildRecordLink, followRecordId } from '../relate/record-link';
import { describeRelated, isRelatedNameErased } from '../relate/related-record';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    parent: typeof ParentField;
  }
}

/** A related record from one of several modules. */
export class ParentField extends TarvoField {
  static override listText?: ListText = toPlainText;

  static override isErased(record: TarvoBean, { name }: FieldSettings): boolean {
    return !record.get(name) && isParentErased(record);
  }

  /** The link to the related record's screen. */
  link: string | null = null;

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .secondary-btn': this.onSecondaryClick,
      'click .field': this.onClick,
      ...own,
    });
  }

  override bindDataChange(): void {
    super.bindDataChange();
    followRecordId(this, 'parent_id');
  }

  override onBeforeRender(): void {
    super.onBeforeRender();
    this.link = getLink(this.model);
  }

  /** The user can also clear an erased value. */
  get canClear(): boolean {
    return !this.isValueEmpty() || this.isErased;
  }

  /** Asks for the module, then for the record. */
  async onClick(event: JQuery.TriggeredEvent): Promise<void> {
    if (event.isDefaultPrevented() || this.isDisabled()) return;
    const records = await pick({
      title: app.lang.get('LBL_CHOOSE_LINK'),
      entries: this.#getModules(),
      next: (chosen) => this.#getRecordOptions(String(chosen.get('value'))),
    });
    const [record] = records ?? [];
    if (record) getCurrentField(this)?.setParent(record);
  }

  #getModules(): PickerEntry[] {
    const visible = app.metadata.getModuleNames({ filter: 'visible' });
    const modules = toChoices(this.def.options)
      .filter(([module]) => visible.includes(module) && app.acl.hasAccess('read', module))
      .map(([module, label]) => ({ value: module, label, module }));
    return sortBy(modules, 'label');
  }

  #getRecordOptions(module: string): PickOptions {
    const title = app.lang.get('LBL_ASSIGN', module, [app.lang.getModuleName(module)]);
    return { module, title, header: { rightMenu: true } };
  }

  setParent(record: TarvoBean): void {
    const parent = { ...describeRelated(record), type: record.module };
    this.model.set({ parent_id: record.id, parent_name: parent.name, parent_type: record.module, parent });
  }

  onSecondaryClick(): false {
    this.model.set({ parent_id: '', parent_name: '', parent_type: '', parent: null });
    return false;
  }
}

function isParentErased(record: TarvoBean): boolean {
  return isRelatedNameErased(String(record.get('parent_type') ?? ''), record.get('parent'));
}

function getLink(record?: TarvoBean): string | null {
  return buildRecordLink(String(record?.get('parent_type') ?? ''), record?.get('parent_id'));
}
