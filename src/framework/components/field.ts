import type { FieldDefinition, ViewField } from '../metadata/metadata-types';
import type { Context } from '../records/context';
import type { TarvoBean } from '../records/tarvo-bean';
import { Component, type ComponentOptions } from './component';
import type { Template } from './template-registry';
import type { View } from './view';

/** What a field is made with. */
export interface FieldOptions extends ComponentOptions {
  view: View;
  /** Running number, given by the view manager. */
  sfId?: number;
  def?: ViewField;
  viewDefs?: ViewField;
  /** Name of the view whose template the field takes. */
  viewName?: string;
  /** The field belongs to another field, which disposes it. */
  nested?: boolean;
}

/** A component that shows, and on edit screens changes, one value of a record. */
export class Field extends Component {
  declare options: FieldOptions;
  declare context: Context;
  declare model: TarvoBean;
  declare view: View;
  override tagName = 'span';
  /** Selector of the input inside the field's element. */
  fieldTag = 'input';
  sfId = 0;
  name = '';
  type = '';
  label = '';
  /** The module's definition of the field with the view's definition over it. */
  def: FieldDefinition = { name: '' };
  fieldDefs: FieldDefinition = { name: '' };
  viewDefs: ViewField = {};
  /** "edit", "detail", "list", "disabled" ...; not set before the first render. */
  action?: string;
  template?: Template;
  tplName?: string;
  /** What the template shows: the record's value in the form in which people read it. */
  value: unknown;
  /** The view to fall back to where the user has no access: view name to view name. */
  viewFallbackMap: Record<string, string> = {};

  format(value: unknown): unknown {
    return value;
  }

  unformat(value: unknown): unknown {
    return value;
  }

  /** Disables the field, or with false enables it again. */
  setDisabled(_disable: unknown = true, _options: { trigger?: boolean } = {}): void {}

  isDisabled(): boolean {
    return this.action === 'disabled';
  }

  /** Lets the field take its templates from another view. */
  setViewName(name: string): void {
    this.options.viewName = name;
  }

  /** Switches the field to another action; a disabled field takes it when it is enabled again. */
  setMode(_mode: string): void {}

  hasChanged(): boolean {
    return false;
  }

  getFieldElement(): JQuery {
    return this.$el;
  }
}
