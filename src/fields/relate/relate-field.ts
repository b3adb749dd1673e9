/*
 * Shows and edits the choice of one record from a fixed module. A tap opens a picker, and the
 * chosen record is turned into a reference: the name, the id and the other values shown from that
 * record, plus link data or erased marks. The reference goes to the model together with values
 * copied by the populate list, if the definition has one and the user agrees or need not be asked.
 * Clearing empties the same fields in one step. Picker, question and area loading are
 * asynchronous, so the code looks up the current field again after waiting.
 */
import { without } from 'lodash-es';
import { ServerAnswers } from '../../app/field-rules/server-answers';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import type { FieldOptions } from '../../framework/components/field';
import type { FieldSettings } from '../../framework/components/field-settings';
import type { Attributes } from '../../framework/records/model';
import {
  leaveAmountsToServer,
  listOpen,
  type Population,
  readPopulateList,
} from '../../framework/records/populate-list';
import { getRecordName, isNameErased } from '../../framework/records/record-names';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { type PickOptions, pick } from '../../ui/pick';
import { getCurrentField } from '../base/current-field';
import { TarvoField } from '../base/tarvo-field';
import { type ListText, toPlainText } from '../list-text';
import { buildRecordLink, followRecordId } from './record-link';
import { describeRelated, isRelatedNameErased } from './related-record';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    relate: typeof RelateField;
  }
}

/** A related record from a fixed module. */
export class RelateField extends TarvoField {
  static override listText?: ListText = toPlainText;

  static override isErased(record: TarvoBean, field: FieldSettings): boolean {
    const { name, link = '', module = '' } = field;
    // A name that is present settles the question. The erased marks count only while the name is
    // empty.
    if (record.get(name)) return false;
    // Without a definition for the link field there is no link data to read, so the marks of the
    // record itself decide.
    if (!record.getFieldDefinition(link)) return TarvoField.isErased(record, field);
    return isRelatedNameErased(module, record.get(link));
  }

  /** The link to the related record's screen. */
  link: string | null = null;
  /** Copies values from the selected record without asking the user. */
  autoPopulateRelated = false;

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .secondary-btn': this.onClearButtonClick,
      'click .field': this.onClick,
      ...own,
    });
  }

  override initialize(options: FieldOptions): void {
    super.initialize(options);
    this.autoPopulateRelated = Boolean(this.def.auto_populate);
  }

  override bindDataChange(): void {
    super.bindDataChange();
    // The erased marks can change while the name stays empty. They are part of the link data if
    // the field has a link, and otherwise stand in the record's own list.
    if (this.model)
      this.listenTo(this.model, `change:${this.def.link ?? '_erased_fields'}`, () => this.redraw());
    followRecordId(this, this.def.id_name);
  }

  override onBeforeRender(): void {
    super.onBeforeRender();
    const { module = '', id_name = '' } = this.def;
    // Rebuilt before each render, so a redraw after a new id also brings the new link.
    this.link = this.buildLink(module, this.model?.get(id_name));
    // Editing needs access to the field, read access to the module and metadata for it. If one is
    // missing, the field is drawn as disabled.
    if (this.isEdit && !this.#canChoose(module)) this.action = 'disabled';
  }

  #canChoose(module: string): boolean {
    return this.getAccess() && app.acl.hasAccess('read', module) && Boolean(app.metadata.getModule(module));
  }

  buildLink(module: string, id: unknown): string | null {
    return buildRecordLink(module, id, this.context.get('module'));
  }

  /** The user can also clear an erased value. */
  get canClear(): boolean {
    return !this.isValueEmpty() || this.isErased;
  }

  // Selecting a record

  async onClick(event: JQuery.TriggeredEvent): Promise<void> {
    if (event.isDefaultPrevented() || this.isDisabled()) return;
    const { module = '' } = this.def;
    // The label of a product field says more than the module name "product template".
    const name = module === 'ProductTemplates' ? this.label : app.lang.getModuleName(module);
    // The picker gets the source fields of both lists, because their values are read from the
    // chosen record later. Populations [['a', ['b', 'c']]] and shown fields [['name', 'x']] give
    // ['a', 'name'].
    const records = await pick({
      module,
      title: app.lang.get('LBL_ASSIGN', module, [name]),
      header: { rightMenu: true },
      initialFilter: this.#getInitialFilter(),
      populateListFields: [...this.#getPopulations(), ...this.#getShown()].map(([source]) => source),
    });
    const [record] = records ?? [];
    // The field may have been replaced while the picker was open. If no current field is found,
    // the choice is dropped.
    if (record) await getCurrentField(this)?.onRelatedItemSelected(record);
  }

  #getInitialFilter(): PickOptions['initialFilter'] {
    return this.viewDefs.initial_filter ? { ...this.viewDefs, relatedModel: this.model } : undefined;
  }

  #getPopulations(): Population[] {
    return readPopulateList(this.model.getFieldDefinition(this.name)?.populate_list);
  }

  /** All fields that show something of the related record, such as its name and its phone number. */
  #getShown(): [source: string, target: string][] {
    const { model } = this;
    // The value of a filter has no definition.
    const idName = model.getFieldDefinition(this.name)?.id_name;
    // Fields belong together if they share the id field. With the id field account_id, a field
    // account_name without rname gives ['name', 'account_name'], and a field account_phone with
    // rname phone gives ['phone', 'account_phone']. The check of idName keeps fields without an id
    // field from matching each other.
    return model
      .fieldsOfType('relate')
      .filter(({ id_name }) => idName && id_name === idName)
      .map(({ name, rname = 'name' }) => [rname, name]);
  }

  /** Sets the selected record, and copies its values to other fields if the user agrees. */
  async onRelatedItemSelected(record: TarvoBean): Promise<void> {
    const populations = this.#getPopulations();
    const open = listOpen(this.model, populations);
    const isAsked = !this.autoPopulateRelated && open.length > 0;
    // If the phone closes the app during the question, the form returns with the selected record.
    if (isAsked) this.model.set(this.#getReference(record));
    const isWanted = !isAsked || (await this.#ask(record, open));
    // The area is loaded only if there is something to copy. Otherwise taken stays undefined
    // below, and only the reference is set.
    const forms = populations.length ? await app.areas.loadForUser('forms') : undefined;
    // From here on, use the field found now and its model, since the question and the loading may
    // have outlasted this one.
    const field = getCurrentField(this);
    if (!field) return;
    const { model, name, view } = field;
    const reference = field.#getReference(record);
    ServerAnswers.of(model).stopWaiting(name);
    const part = { purpose: name, populations };
    const taken = forms?.TakenValues.of(model);
    if (isWanted && taken) {
      taken.enterRelated(view, part, reference, record.attributes);
    } else {
      // After a refusal the target fields keep their values, and the model receives nothing but
      // the reference.
      taken?.keep(populations);
      model.set(reference);
    }
  }

  #getReference(record: TarvoBean): Attributes {
    const { id_name = '', link } = this.def;
    const shown = this.#getShown().map(([source, target]) => [target, readShown(record, source)]);
    // Later entries win. If the shown fields include this field, the value read through its rname
    // replaces the record name, and the id can't be overwritten by a shown value.
    const reference = {
      [this.name]: getRecordName(record),
      ...Object.fromEntries(shown),
      [id_name]: record.id,
    };
    if (link) return { ...reference, [link]: describeRelated(record) };
    if (!isNameErased(record)) return reference;
    return { ...reference, _erased_fields: [this.name, ...getErasedFields(this.model)] };
  }

  #ask(record: TarvoBean, populations: Population[]): Promise<boolean> {
    // One source can fill several targets, so [['a', ['b', 'c']]] names both b and c in the
    // question. A target without a label appears under its field name.
    const labels = populations
      .flatMap(([, targets]) => targets)
      .map((target) => app.lang.get(this.model.getFieldDefinition(target)?.vname ?? target, this.module));
    const names = {
      entityName: app.lang.getModuleName(record.module).toLowerCase(),
      localizedFieldNames: labels.join(', '),
    };
    return app.dialogs.showConfirm(app.lang.get('LBL_OVERWRITE_PROCESS_CLAIM_QUESTION', undefined, names), {
      buttonLabels: [app.lang.get('LBL_CANCEL_BUTTON_LABEL'), app.lang.get('LBL_CONFIRM')],
    });
  }

  /** Lets the screen decide whether to ask the user before other fields are filled. */
  setAutoPopulate({ shouldPopulate }: { shouldPopulate: boolean }): void {
    this.autoPopulateRelated = shouldPopulate;
  }

  /**
   * Returning false makes jQuery stop the event, so the same tap doesn't also open the picker
   * through the handler on the field.
   */
  onClearButtonClick(): false {
    const { model, name } = this;
    const { id_name = '', link } = this.def;
    const rest = link ? { [link]: {} } : { _erased_fields: without(getErasedFields(model), name) };
    const shown = this.#getShown().map(([, target]) => [target, '']);
    const closed = leaveAmountsToServer(model, this.#getPopulations(), { id: '', idName: id_name });
    // A single call empties name, id and shown fields together, so listeners don't meet an old id
    // beside an empty name. The values from the populate list come last and win over the others.
    model.set({ ...Object.fromEntries(shown), [name]: '', [id_name]: '', ...rest, ...closed });
    return false;
  }
}

/** The record's own name is in the user's format. */
function readShown(record: TarvoBean, source: string): unknown {
  // The pattern covers the whole key: name, full_name and document_name match, but first_name
  // doesn't. Other values are passed on as stored, with null for a missing one.
  return /^(full_|document_)?name$/.test(source) ? getRecordName(record) : (record.get(source) ?? null);
}

function getErasedFields(record: TarvoBean): string[] {
  const erased: unknown = record.get('_erased_fields');
  // A value that isn't a list counts as no erased fields, so callers can spread or filter the
  // result.
  return Array.isArray(erased) ? erased : [];
}
