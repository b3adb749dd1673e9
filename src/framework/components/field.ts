import Handlebars from 'handlebars/runtime';
import { isEmpty, isEqual, result } from 'lodash-es';
import { app } from '../app';
import type { TextDirection } from '../language/language';
import type { ViewField } from '../metadata/metadata-types';
import type { ValidationErrors } from '../records/bean-validation';
import type { Context } from '../records/context';
import type { Attributes } from '../records/model';
import type { TarvoBean } from '../records/tarvo-bean';
import { membersOf } from '../utils/members';
import { Component, type ComponentOptions } from './component';
import type { DomEventHandler, DomEvents } from './element-owner';
import { CONTROLS, getEnteredValue } from './entered-value';
import { type FieldSettings, getFieldLabel } from './field-settings';
import { chooseFieldView } from './field-view-choice';
import { toViewField } from './panel-fields';
import { render, type Template } from './template-registry';
import type { View } from './view';

/** Options of a new field. */
export interface FieldOptions extends ComponentOptions {
  view: View;
  model?: TarvoBean;
  /** Running number, assigned by the view manager. */
  sfId?: number;
  def?: ViewField;
  viewDefs?: ViewField;
  /** Name of the view whose template the field uses. */
  viewName?: string;
  /** The field is part of another field, which disposes it. */
  nested?: boolean;
}

/** Shows one value of a record, and lets the user change it on edit screens. */
export class Field extends Component {
  declare options: FieldOptions;
  declare context: Context;
  declare model: TarvoBean;
  declare view: View;
  /** Selector of the control inside the field's element. */
  fieldTag = CONTROLS;
  sfId = 0;
  name = '';
  type = '';
  label = '';
  def: FieldSettings = { name: '' };
  fieldDefs: FieldSettings = { name: '' };
  viewDefs: ViewField = {};
  /** The field's current action: "edit", "detail", "list", "disabled" ... Set by the first render. */
  action?: string;
  _previousAction?: string;
  template?: Template;
  /** The view whose template the field uses. Empty if the user has no access. */
  tplName?: string;
  /** The value for the template: the record's value, formatted for the user. */
  value: unknown;
  /** Text direction of values that are written the same way in every language, such as phone numbers. */
  direction?: TextDirection;
  /** The text direction if it differs from the language's. */
  dir?: TextDirection;
  /** For each view, the one to use instead if the user has no access to the field's action. */
  viewFallbackMap: Record<string, string> = {
    view: 'disabled',
    edit: 'disabled',
    about: 'disabled',
    settings: 'edit',
  };
  /** Renders the field again each time a cached screen is shown. */
  cacheDisabled = false;
  /** Whether the user had access when the field was last rendered. */
  hasAccess = false;
  #isDrawn = false;
  /** The view has the field's current markup, but not yet its element. */
  #isDrawnAhead = false;
  /** Handles DOM events whose handler in the metadata isn't the name of a method. Provided by a plugin. */
  triggerMetadataEvent?(event: JQuery.TriggeredEvent, handlerName: string): void;

  override initialize(options: FieldOptions): void {
    app.plugins.attach(this, 'field');
    super.initialize(options);
    const { sfId = 0, view, viewDefs = {}, def = {} } = options;
    this.sfId = sfId;
    this.view = view;
    this.viewDefs = viewDefs;
    this.name = viewDefs.name ?? def.name ?? '';
    const definition = this.model?.getFieldDefinition?.(this.name);
    this.fieldDefs = { ...definition, ...membersOf(viewDefs.defs), name: this.name };
    this.def = { ...definition, ...def, name: this.name };
    this.type = viewDefs.type ?? this.def.type ?? this.fieldDefs.type ?? '';
    this.label = this.#getLabel();
    this.template = app.template.empty;
    if (this.model) this.#listenToRecord();
  }

  #getLabel(): string {
    const { name, def, viewDefs } = this;
    return getFieldLabel({ name, vname: def.vname, label: viewDefs.label ?? def.label }, this.module);
  }

  #listenToRecord(): void {
    this.listenTo(this.model, `error:validation:${this.name}`, this.handleValidationError);
    this.listenTo(this.model, 'validation:start attributes:revert', this.removeValidationErrors);
    this.listenTo(this.model, `acl:change:${this.name}`, this.handleAclChange);
  }

  /** Renders the field when the record's value changes, unless this view made the change. */
  override bindDataChange(): void {
    if (!this.model) return;
    this.listenTo(this.model, `change:${this.name}`, (_model, _value, options) => {
      if (options?.disableRenderForContext !== this.view) this.redraw();
      else if (!this.disposed) this.removeValidationErrors();
    });
  }

  /** Renders the field after a change, unless another listener to the same change has replaced the view's fields. */
  redraw(): void {
    if (!this.disposed) this.view._renderField(this, null);
  }

  /** Updates the action after the user's access to the field has changed. */
  handleAclChange(): void {
    this.action = undefined;
    this.redraw();
  }

  _checkAccessToAction(action: string): boolean {
    return app.acl.hasAccessToModel(action, this.model, this.name);
  }

  /** Whether the user may currently do the view's action with the field. */
  getAccess(): boolean {
    return this._checkAccessToAction(this.view.action);
  }

  /** Determines action and template from view, state and access. */
  _loadTemplate(): void {
    const { view } = this;
    const { viewName, action } = chooseFieldView({
      viewName: this.options.viewName || this.def.view || view.meta?.type || view.name,
      action: this.action,
      view,
      fallbacks: this.viewFallbackMap,
      hasAccess: (wanted) => this._checkAccessToAction(wanted),
    });
    this.template = (viewName && this.#findTemplate(viewName)) || app.template.empty;
    this.tplName = viewName || undefined;
    this.action = action || undefined;
  }

  #findTemplate(viewName: string): Template | undefined {
    const module = this.module ?? this.context.get('module');
    const fallback = this._getFallbackTemplate(viewName);
    return (
      app.template.getField(this.type, viewName, module, fallback) ??
      app.template.getField('base', viewName, module, fallback)
    );
  }

  /** The view whose template is used if the field type has none for the given view. */
  _getFallbackTemplate(viewName: string): string {
    return ['disabled', 'readonly'].includes(viewName) ? 'readonly' : this.view.fallbackFieldTemplate;
  }

  /**
   * Renders the field as text. The view adds it to its own markup, so that the browser parses everything at once, and
   * then calls `place`.
   */
  draw(): string {
    try {
      if (!this.isDrawnByView || !this.triggerBefore('render')) return '';
      this.prepareTemplate();
      this.#isDrawnAhead = true;
      return this.#getMarkup();
    } catch {
      // The field is rendered again in its place, which reports the error.
      this.#isDrawnAhead = false;
      return '';
    }
  }

  /** A class with its own `_render` expects it to run also for the first time. */
  protected get isDrawnByView(): boolean {
    return this._render === Field.prototype._render;
  }

  /** Moves the field to its place in the view. It's rendered there, unless the place already contains what it shows. */
  place(element: HTMLElement): void {
    this.setElement(element);
    if (!this.#isDrawnAhead) {
      this.render();
      return;
    }
    this.#isDrawnAhead = false;
    this.finish();
    this.trigger('render');
  }

  protected override _render(): void {
    this.#isDrawnAhead = false;
    this.prepareTemplate();
    this.fill(this.#getMarkup());
    this.finish();
  }

  /** Updates everything that the template needs. */
  protected prepareTemplate(): void {
    this._loadTemplate();
    if (this.model) this.value = this.getFormattedValue();
    this.dir = this.direction === app.lang.direction ? undefined : this.direction;
  }

  #getMarkup(): string {
    return this.template ? render(this.template, this) : '';
  }

  protected fill(markup: string): void {
    this.$el.html(markup);
  }

  /** Completes the new elements. */
  protected finish(): void {
    this.#hearDomEvents();
    this.getFieldElement().addClass(String(this.def.css_class ?? ''));
    if (this.dir) this.$(this.fieldTag).attr('dir', this.dir);
    this.bindDomChange();
    this.hasAccess = this.getAccess();
  }

  #hearDomEvents(): void {
    if (this.#isDrawn) return;
    this.#isDrawn = true;
    this.delegateEvents();
  }

  /** The element that is styled, shown and hidden. */
  getFieldElement(): JQuery {
    return this.$el;
  }

  /**
   * Does nothing before the first render, because the field's initial element is replaced when it's placed in the view.
   * Fields without DOM events of their own use those of the metadata.
   */
  override delegateEvents(events: DomEvents = result(this, 'events')): this {
    if (!this.#isDrawn) return this;
    return super.delegateEvents(isEmpty(events) ? this.def.events : events);
  }

  protected override findHandler(handler: DomEventHandler | string): DomEventHandler | undefined {
    const found = super.findHandler(handler);
    if (found || typeof handler !== 'string') return found;
    return (event) => this.triggerMetadataEvent?.(event, handler);
  }

  /** Adds listeners to the input. Called by every render. */
  bindDomChange(): void {
    if (!this.model) return;
    this.$(this.fieldTag)
      .on(`change.input${this.cid}`, (event) => this.onFieldChange(event))
      .on(`keyup.input${this.cid}`, (event) => this.onKeyUp(event));
  }

  unbindDom(): void {
    this.$(this.fieldTag).off(`.input${this.cid}`);
  }

  /** Called for each key, before the record has the new text. */
  onKeyUp(event: JQuery.TriggeredEvent): void {
    this.trigger('input:keyup', event);
  }

  /** Writes the user's input to the record. */
  onFieldChange(_event: JQuery.TriggeredEvent): void {
    this.model.set(this.readInput());
  }

  /** The values that the record gets when the user leaves the input. Empty if the input belongs to something else. */
  readInput(_input?: Element): Attributes {
    return { [this.name]: this.unformat(getEnteredValue(this.$(this.fieldTag))) };
  }

  /** Adds records that the user has chosen to the field's value. */
  enterChosen?(records: TarvoBean[]): unknown;

  /** Converts a record's value for display. */
  format(value: unknown): unknown {
    return value;
  }

  /** Converts the user's input to the record's format. */
  unformat(value: unknown): unknown {
    return value;
  }

  getFormattedValue(): unknown {
    return this.format(this.model.get(this.name) ?? null);
  }

  /** Shows the validation errors of the value. */
  handleValidationError(_errors?: ValidationErrors[string]): void {}

  removeValidationErrors(): void {}

  /** Names of the fields whose rules this one follows: its own, and those of its parts. */
  getRuledNames(): string[] {
    return [this.name, ...(this.def.fields ?? []).map((member) => toViewField(member).name ?? '')];
  }

  isDisabled(): boolean {
    return this.action === 'disabled';
  }

  /** Disables the field, or enables it again with `false`. With the option `trigger`, fires an event on the context. */
  setDisabled(disable: unknown = true, { trigger = false }: { trigger?: boolean } = {}): void {
    if (disable && !this.isDisabled()) {
      this._previousAction = this.action;
      this.action = 'disabled';
    } else if (disable === false && this.isDisabled()) {
      this.action = this._previousAction;
      this._previousAction = undefined;
    } else {
      return;
    }
    this.render();
    if (trigger) this.context.trigger('field:disabled', this.name, disable, this);
  }

  /** Makes the field use the templates of another view. */
  setViewName(name: string): void {
    this.options.viewName = name;
  }

  override getPlaceholder(): Handlebars.SafeString {
    return new Handlebars.SafeString(`<span sfuuid="${this.sfId}"></span>`);
  }

  override closestComponent(name: string): Component | undefined {
    return this.view.name === name ? this.view : this.view.closestComponent(name);
  }

  protected override _show(): void {
    this.getFieldElement().removeClass('hide').show();
    this.updateVisibleState(true);
  }

  protected override _hide(): void {
    this.getFieldElement().addClass('hide').hide();
    this.updateVisibleState(false);
  }

  protected override _dispose(): void {
    app.plugins.detach(this, 'field');
    super._dispose();
  }

  override toString(): string {
    return `field-${this.name}-${this.sfId}-${super.toString()}`;
  }

  // For extensions

  /** Whether the record's value differs from the server's. */
  hasChanged(): boolean {
    return !isEqual(this.format(this.model.getSynced(this.name)), this.getFormattedValue());
  }

  equals(other: Field): boolean {
    return this.type === other.type && isEqual(this.getFormattedValue(), other.getFormattedValue());
  }

  /** Switches the field to another action. A disabled field switches when it's enabled again. */
  setMode(mode: string): void {
    if (this.isDisabled()) this._previousAction = mode;
    else this.action = mode;
    this.setViewName(mode);
    this.render();
  }
}
