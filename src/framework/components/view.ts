import { intersection, isString } from 'lodash-es';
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
  /** Module whose templates and metadata the view uses if its own module has none. */
  loadModule?: string;
  /** Whether this is the main view of its screen. */
  primary?: boolean;
  template?: Template | string;
}

/** Options of a new view. */
export interface ViewOptions extends CommonViewOptions {
  name?: string;
  type?: string;
}

/** The place of a field in the markup of its view. */
const PLACEHOLDER = /<span sfuuid="(\d+)"><\/span>/g;

/** A component with a template that contains the fields of a record. */
export class View extends Component {
  declare options: ViewOptions;
  declare context: Context;
  declare model?: TarvoBean;
  declare collection?: BeanCollection;
  declare meta?: ViewMetadata;
  type = '';
  name = '';
  /** The right on the record that the user needs to see the view. */
  action = '';
  /** Subclasses can set the template's name. After the start this is the template itself. */
  template?: Template | string;
  /** The name under which the template was found, or null if it was passed as an option. */
  tplName: string | null = '';
  /** The fields by running number, in the order of the template. */
  fields = new Map<number, Field>();
  /** Fields that are part of another field of the view. */
  nestedFields = new Map<number, Field>();
  /** View whose templates are used for field types that have none for this view. */
  fallbackFieldTemplate = 'detail';
  primary = false;
  /** The field states set by the server's rules, if the view has any. */
  fieldStates?: FieldStates;
  /** Name of the view that tells the server which fields to send. */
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

  /** Uses the given template, or the first one that exists under one of the view's names. */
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

  /** Sets the singular and plural labels of the module. */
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

  /**
   * Renders the template into the element. The template's helpers create the fields and leave placeholders for them.
   */
  protected _renderHtml(data: unknown = this, templateOptions = this.options.templateOptions): void {
    if (typeof this.template !== 'function') return;
    try {
      this.$el.html(this.#drawFields(render(this.template, data, templateOptions)));
    } catch (error) {
      this.#reportFailure(this, error, '_renderHtml');
    }
  }

  /** Draws the fields into their placeholders, so that the browser parses the whole view at once. */
  #drawFields(markup: string): string {
    const coming = new Map(this.fields);
    const draw = (text: string): string =>
      text.replace(PLACEHOLDER, (placeholder, id) => {
        const field = coming.get(Number(id));
        if (!field) return placeholder;
        coming.delete(Number(id));
        // A fieldset contains the placeholders of its members.
        return `<span sfuuid="${id}">${draw(field.draw())}</span>`;
      });
    return draw(markup);
  }

  #renderFields(): void {
    if (!this.fields.size) return;
    const placeholders = new Map(
      this.$('span[sfuuid]')
        .get()
        .map((element) => [Number(element.getAttribute('sfuuid')), element]),
    );
    // If a field creates further fields while it renders, it renders them itself.
    for (const [id, field] of [...this.fields]) this._renderField(field, placeholders.get(id));
  }

  /** Renders a field into its placeholder, or in its place. If it throws, the other fields still render. */
  _renderField(
    field: Field,
    placeholder: HTMLElement | null = this.$(`span[sfuuid="${field.sfId}"]`).get(0) ?? null,
  ): void {
    try {
      if (placeholder) field.place(placeholder);
      else field.render();
    } catch (error) {
      this.#reportFailure(field, error, '_renderField', field);
    }
  }

  #reportFailure(component: Component, error: unknown, kind: string, field?: Field): void {
    const place = field ? ` on ${this}` : '';
    app.logger.error(`Failed to render ${component}${place}\n${error}`);
    app.error.handleRenderError(this, kind, field);
  }

  /** Loads the data of the view's context if the user may read the module. */
  override loadData(options: LoadOptions = {}): Promise<unknown> {
    if (!app.acl.hasAccess('read', this.module ?? '')) return Promise.resolve();
    return loadContext(this.context, options);
  }

  /** Names of the fields that the view needs. */
  getFieldNames(module = this.context.get('module')): string[] {
    return getPanelFieldNames(this.meta?.panels, module);
  }

  /** The definitions of all fields that the view shows, by name. */
  getFields(module?: string, model?: TarvoBean): Record<string, FieldSettings> {
    const fields = this.getFieldNames(module).map((name) => this.getField(name, model));
    return Object.fromEntries(fields.flatMap((field) => (field ? [[field.name, field.def]] : [])));
  }

  /** The field with this name, and for this record if one is given. */
  getField(name: string, model?: TarvoBean): Field | undefined {
    return this.#allFields().find((field) => field.name === name && (!model || field.model === model));
  }

  #allFields(): Field[] {
    return [...this.fields.values(), ...this.nestedFields.values()];
  }

  getFieldState(record: Bean | undefined, name: string): FieldState {
    return (record && this.fieldStates?.get(record, name)) ?? {};
  }

  /** The parts of a composed field, such as the lines of an address, that are visible for the record. */
  getShownMembers(record: Bean, members: (string | ViewField)[] = []): ViewField[] {
    return members.map(toViewField).filter(({ name = '' }) => !this.getFieldState(record, name).isHidden);
  }

  /** Updates the fields of a record whose states have changed. */
  onFieldStatesChange(record: Bean, names: string[]): void {
    for (const field of this.#allFields()) {
      const isConcerned = field.model === record && intersection(field.getRuledNames(), names).length > 0;
      if (isConcerned) redrawField(field);
    }
  }

  /** Whether the user is typing in a field and the record doesn't have the text yet. */
  isTyping(name: string, record: TarvoBean): boolean {
    const field = this.getField(name, record);
    return field !== undefined && getTypedInput(field) !== undefined;
  }

  /** A panel's entry for a field. With the flag, also searches fieldsets. */
  getFieldMeta(name: string, includeNested = false): ViewField | undefined {
    return findPanelField(this.meta?.panels, name, includeNested);
  }

  protected override _show(): void {
    super._show();
    this.#markFieldsVisible();
  }

  protected override _hide(): void {
    super._hide();
    this.#markFieldsVisible();
  }

  /** Hiding the view doesn't hide its fields: they have to be visible when the view is shown again. */
  #markFieldsVisible(): void {
    for (const field of this.#allFields()) field.updateVisibleState(true);
  }

  protected override _dispose(): void {
    app.plugins.detach(this, 'view');
    this.#disposeFields();
    super._dispose();
  }

  /** Nested fields are disposed by the field that created them. */
  #disposeFields(): void {
    for (const field of this.fields.values()) field.dispose();
    this.fields.clear();
    this.nestedFields.clear();
  }

  override toString(): string {
    return `view-${this.name}-${super.toString()}`;
  }

  // For extensions

  /** Overrides values of a panel's entry for a field, in this view only. Other views share the same metadata. */
  setFieldMeta(name: string, values: Partial<ViewField>): void {
    this.meta = deepCopy(this.meta);
    Object.assign(this.getFieldMeta(name, true) ?? {}, values);
  }
}
