import { isString } from 'lodash-es';
import { app } from '../app';
import type { ComponentDefinition, ViewField, ViewMetadata } from '../metadata/metadata-types';
import type { Bean } from '../records/bean';
import type { BeanCollection } from '../records/bean-collection';
import type { Context } from '../records/context';
import type { TarvoBean } from '../records/tarvo-bean';
import { deepCopy } from '../utils/objects';
import { Component, type ComponentOptions } from './component';
import type { Field } from './field';
import type { FieldSettings } from './field-settings';
import type { FieldState, FieldStates } from './field-states';
import { type LoadOptions, loadContext } from './load-context';
import { findPanelField, getPanelFieldNames, toViewField } from './panel-fields';
import { getTypedInput, redrawField } from './redraw-field';
import { render, type Template } from './template-registry';

export interface CommonViewOptions extends ComponentOptions {
  meta?: ViewMetadata;
  /** The view's entry in the metadata of its layout. */
  def?: ComponentDefinition;
  /** Module whose templates and metadata serve the view when its own has none. */
  loadModule?: string;
  /** The main view of its screen. */
  primary?: boolean;
  template?: Template | string;
}

/** What a view is made with. */
export interface ViewOptions extends CommonViewOptions {
  name?: string;
  type?: string;
}

/** A component with a template, in which the fields of a record have their places. */
export class View extends Component {
  declare options: ViewOptions;
  declare context: Context;
  declare model?: TarvoBean;
  declare collection?: BeanCollection;
  declare meta?: ViewMetadata;
  type = '';
  name = '';
  /** What the user must be allowed to do with the record to see the view. */
  action = '';
  /** A subclass may give the template's name; after the start it is the template. */
  template?: Template | string;
  /** The name under which the template was found; null for one given as an option. */
  tplName: string | null = '';
  /** The fields by their running number, in the order in which the template placed them. */
  fields = new Map<number, Field>();
  /** Fields that belong to another field of the view. */
  nestedFields = new Map<number, Field>();
  /** View whose templates serve the field types that have none for this one. */
  fallbackFieldTemplate = 'detail';
  primary = false;
  /** What the server's rules make of the fields, where some are at work in the view. */
  fieldStates?: FieldStates;
  /** Name by which the server knows which fields to send. */
  dataView?: string | null;
  modulePlural = '';
  moduleSingular = '';

  override initialize(options: ViewOptions): void {
    app.plugins.attach(this, 'view');
    super.initialize(options);
    this.type = options.type ?? '';
    this.name = options.name ?? this.type;
    this.action = this.meta?.action ?? this.name;
    this.primary = options.primary ?? false;
    this._loadTemplate(options);
    this._setLabels();
    const fieldNames = this.dataView ? [] : this.getFieldNames();
    if (this.dataView) this.context.set('dataView', this.dataView);
    if (fieldNames.length) this.context.addFields(fieldNames);
    this.listenTo(app.events, 'app:locale:change', this._setLabels);
  }

  /** Takes the given template, else the first that exists under a name of the view. */
  protected _loadTemplate({ template = this.template, loadModule }: ViewOptions): void {
    const given = isString(template) ? app.template.get(template) : template;
    const names = given ? [] : [this.meta?.template, this.name, this.meta?.type];
    const name = names.find((each) => each && this.#findTemplate(each, loadModule));
    this.template = given ?? (name ? this.#findTemplate(name, loadModule) : app.template.empty);
    this.tplName = given ? null : (name ?? '');
  }

  #findTemplate(name: string, loadModule?: string): Template | undefined {
    return app.template.getView(name, this.module) ?? app.template.getView(name, loadModule);
  }

  /** The names under which the module's records are shown. */
  _setLabels(): void {
    const module = this.module ?? '';
    this.modulePlural = app.lang.getAppListStrings('moduleList')[module] ?? module;
    this.moduleSingular = app.lang.getAppListStrings('moduleListSingular')[module] ?? this.modulePlural;
  }

  protected override _render(): void {
    if (app.acl.hasAccessToModel(this.action, this.model)) {
      this.#disposeFields();
      this._renderHtml();
      this.#renderFields();
      return;
    }
    app.logger.info(
      `Current user does not have access to this module view. name: ${this.name} module: ${this.module}`,
    );
    if (this.primary) app.error.handleRenderError(this, 'view_render_denied');
  }

  /** Fills the element from the template, whose helpers make the fields and leave placeholders for them. */
  protected _renderHtml(data: unknown = this, templateOptions = this.options.templateOptions): void {
    if (typeof this.template !== 'function') return;
    try {
      this.$el.html(render(this.template, data, templateOptions));
    } catch (error) {
      this.#reportFailure(this, error, '_renderHtml');
    }
  }

  #renderFields(): void {
    if (!this.fields.size) return;
    const placeholders = new Map(
      this.$('span[sfuuid]')
        .get()
        .map((element) => [Number(element.getAttribute('sfuuid')), element]),
    );
    // A field that makes fields of its own while it is drawn also draws them.
    for (const [id, field] of [...this.fields]) this._renderField(field, placeholders.get(id));
  }

  /** Draws a field in its place. One that fails leaves the others standing. */
  _renderField(field: Field, placeholder = this.$(`span[sfuuid="${field.sfId}"]`).get(0)): void {
    try {
      if (placeholder) field.setElement(placeholder);
      field.render();
    } catch (error) {
      this.#reportFailure(field, error, '_renderField', field);
    }
  }

  #reportFailure(component: Component, error: unknown, kind: string, field?: Field): void {
    const place = field ? ` on ${this}` : '';
    app.logger.error(`Failed to render ${component}${place}\n${error}`);
    app.error.handleRenderError(this, kind, field);
  }

  /** Loads the data of the view's context, when the user may read the module. */
  override loadData(options: LoadOptions = {}): Promise<unknown> {
    if (!app.acl.hasAccess('read', this.module ?? '')) return Promise.resolve();
    return loadContext(this.context, options);
  }

  /** Names of the fields to load for the view. */
  getFieldNames(module = this.context.get('module')): string[] {
    return getPanelFieldNames(this.meta?.panels, module);
  }

  /** The definition of every field that the view shows, by name. */
  getFields(module?: string, model?: TarvoBean): Record<string, FieldSettings> {
    const fields = this.getFieldNames(module).map((name) => this.getField(name, model));
    return Object.fromEntries(fields.flatMap((field) => (field ? [[field.name, field.def]] : [])));
  }

  /** The field of that name, of that record when one is given. */
  getField(name: string, model?: TarvoBean): Field | undefined {
    return this.#allFields().find((field) => field.name === name && (!model || field.model === model));
  }

  #allFields(): Field[] {
    return [...this.fields.values(), ...this.nestedFields.values()];
  }

  getFieldState(record: Bean | undefined, name: string): FieldState {
    return (record && this.fieldStates?.get(record, name)) ?? {};
  }

  /** The members of a composed field, such as the lines of an address, that the record shows here. */
  getShownMembers(record: Bean, members: (string | ViewField)[] = []): ViewField[] {
    return members.map(toViewField).filter(({ name = '' }) => !this.getFieldState(record, name).isHidden);
  }

  /** Shows the new states of some fields of a record. */
  onFieldStatesChange(record: Bean, names: string[]): void {
    for (const field of this.#allFields()) {
      const members = [field.name, ...(field.def.fields ?? []).map((member) => toViewField(member).name)];
      if (field.model === record && members.some((name) => names.includes(name ?? ''))) redrawField(field);
    }
  }

  /** Whether the user is typing something into a field that the record has yet to learn. */
  isTyping(name: string, record: TarvoBean): boolean {
    const field = this.getField(name, record);
    return field !== undefined && getTypedInput(field) !== undefined;
  }

  /** A panel's entry for a field; with the flag also an entry inside a fieldset. */
  getFieldMeta(name: string, includeNested = false): ViewField | undefined {
    return findPanelField(this.meta?.panels, name, includeNested);
  }

  /** Lays values over a panel's entry for a field, for this view alone: others have the same metadata. */
  setFieldMeta(name: string, values: Partial<ViewField>): void {
    this.meta = deepCopy(this.meta);
    Object.assign(this.getFieldMeta(name, true) ?? {}, values);
  }

  protected override _show(): void {
    super._show();
    this.#markFieldsVisible();
  }

  protected override _hide(): void {
    super._hide();
    this.#markFieldsVisible();
  }

  /** A field hides itself only: hiding the view leaves it as it is, ready to be shown with the view. */
  #markFieldsVisible(): void {
    for (const field of this.#allFields()) field.updateVisibleState(true);
  }

  protected override _dispose(): void {
    app.plugins.detach(this, 'view');
    this.#disposeFields();
    super._dispose();
  }

  /** A nested field is disposed by the field that made it. */
  #disposeFields(): void {
    for (const field of this.fields.values()) field.dispose();
    this.fields.clear();
    this.nestedFields.clear();
  }

  override toString(): string {
    return `view-${this.name}-${super.toString()}`;
  }
}
