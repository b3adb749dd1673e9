import Handlebars from 'handlebars/runtime';
import { RepeatFieldNames } from '../../fields/recurrence/repeat-fields';
import type { RequestMethod } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import type { Field } from '../../framework/components/field';
import { loadContext } from '../../framework/components/load-context';
import type { ViewField } from '../../framework/metadata/metadata-types';
import type { SyncSettings } from '../../framework/records/sync-options';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { StaticView } from '../../ui/static-view';
import type { TarvoViewOptions } from '../../ui/tarvo-view';
import { getLinkFields, getShowableFields } from '../../ui/view-field-lists';
import { writeValue } from './write-value';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'record-summary': typeof RecordSummaryView;
  }
}

/** Modules whose records can repeat, and the field that says how. */
const REPEATED = ['Calls', 'Meetings'];
const RECURRENCE = {
  name: 'recurrence',
  type: 'recurrence',
  default: 'LBL_NONE',
  vname: 'LBL_REPEAT_TYPE',
};

/** The fields of a record, to be read. The record itself loads for the whole screen. */
export class RecordSummaryView extends StaticView {
  override _stringType = 'record-summary';
  override className = 'view__record-summary scroll';
  /** The fields are drawn once, when their values are there; until then a notice has their place. */
  state: 'loading' | 'failed' | 'loaded' = 'loading';
  /** The markup of the fields that have no component. */
  readonly #texts = new Map<ViewField, string>();

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .record-summary__retry': () => this.#retry(),
      'click .field-detail__value a:not([href^="#"])': this.#handOverTap,
      ...own,
    });
  }

  override initialize(options: TarvoViewOptions): void {
    options.meta ??= { ...app.metadata.getView(options.module, 'detail'), action: 'detail' };
    super.initialize(options);
    if (this.model) this.trackFormChange(this.model);
  }

  override getDataView(): string {
    return 'detail';
  }

  // Fields

  /** The fields that the record's values ask for, less its name and picture, which stand above them, and its files. */
  override getDisplayFields(): ViewField[] {
    const module = this.module ?? '';
    const { headerField, avatarField, docFields } =
      app.contextMetaManager.getContextMeta('detail', module) ?? {};
    const elsewhere = [headerField?.name, avatarField?.name, ...Object.keys(docFields ?? {})];
    const fields = [...super.getDisplayFields(), ...getLinkFields(this)];
    if (REPEATED.includes(module)) fields.unshift(RECURRENCE);
    return getShowableFields(fields, module).filter((field) => !elsewhere.includes(field.name));
  }

  override getContextFields(): string[] {
    const repeatFields = REPEATED.includes(this.module ?? '') ? Object.values(RepeatFieldNames) : [];
    return [...(super.getContextFields() ?? []), ...repeatFields];
  }

  // Values: written as text as long as that will do

  /** The fields in their order, for the template. */
  placeFields(): Handlebars.SafeString {
    this.#texts.clear();
    const places = this.displayFields.map((field) => {
      const text = this.#write(field);
      if (text === undefined) return this.#createField(field).getPlaceholder();
      this.#texts.set(field, text);
      return `<span>${text}</span>`;
    });
    return new Handlebars.SafeString(places.join(''));
  }

  #write(field: ViewField): string | undefined {
    try {
      return writeValue(field, this);
    } catch {
      // The field's component fails as well, tells of it, and leaves the others standing.
      return undefined;
    }
  }

  #updateTexts(): void {
    for (const [field, former] of this.#texts) {
      const text = this.#write(field);
      if (text === former) continue;
      if (text === undefined) {
        this.#drawComponent(field);
      } else {
        this.#texts.set(field, text);
        this.#getPlaces().eq(this.displayFields.indexOf(field)).html(text);
      }
    }
  }

  #getPlaces(): JQuery {
    return this.$('.record-summary__fields').children();
  }

  #createField(field: ViewField): Field {
    return app.view.createField({ def: field, viewDefs: field, view: this });
  }

  /** Puts the field's component in the place of its text. */
  #drawComponent(field: ViewField): void {
    this.#texts.delete(field);
    this._renderField(this.#createField(field), this.#getPlaces().get(this.displayFields.indexOf(field)));
  }

  /** Whoever asks for a field wants to do more with it than to read its value. */
  override getField(name: string, model?: TarvoBean): Field | undefined {
    const text = [...this.#texts.keys()].find((field) => field.name === name);
    if (text && (!model || model === this.model)) this.#drawComponent(text);
    return super.getField(name, model);
  }

  /** Only the field's component knows what to do with a phone number or an address. */
  #handOverTap(event: JQuery.TriggeredEvent): void {
    const $place = this.#getPlaces().has(event.currentTarget);
    const field = this.displayFields[$place.index()];
    if (!field || !this.#texts.has(field)) return;
    event.preventDefault();
    const position = $place.find('a').index(event.currentTarget);
    this.#drawComponent(field);
    $place.find('a').eq(position).trigger('click');
  }

  // Data

  override bindDataChange(): void {
    const { model } = this;
    if (!model) return;
    // The user can already mark the record as a favourite, which brings no values.
    this.listenTo(model, 'sync', (_record, _answer, options: SyncSettings = {}) => {
      if (options.method === 'read') this.#enter('loaded');
    });
    this.listenTo(model, 'change acl:change', () => this.#updateTexts());
    this.listenTo(model, 'data:sync:error', (method: RequestMethod) => {
      if (method === 'read' && this.state === 'loading') this.#enter('failed');
    });
  }

  #retry(): void {
    app.alert.dismissAll('error');
    this.#enter('loading');
    // What goes wrong comes back as an event.
    loadContext(this.context, { forceFetch: true, backgroundSync: true }).catch(() => {});
  }

  #enter(state: typeof this.state): void {
    if (this.state === state) return;
    this.state = state;
    if (this._rendered) this.render();
  }

  get isLoaded(): boolean {
    return this.state === 'loaded';
  }

  get hasFailed(): boolean {
    return this.state === 'failed';
  }
}
