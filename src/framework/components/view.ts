import type {
  ComponentDefinition,
  FieldDefinition,
  ViewField,
  ViewMetadata,
} from '../metadata/metadata-types';
import type { BeanCollection } from '../records/bean-collection';
import type { Context } from '../records/context';
import type { TarvoBean } from '../records/tarvo-bean';
import { Component, type ComponentOptions } from './component';
import type { Field } from './field';
import type { Template } from './template-registry';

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

/** How the data of a view is loaded. */
export interface LoadOptions {
  /** Loads also what is loaded already. */
  forceFetch?: boolean;
  success?: (...results: unknown[]) => void;
  error?: (...results: unknown[]) => void;
  complete?: (...results: unknown[]) => void;
  [option: string]: unknown;
}

/** A component with a template, in which the fields of one record have their places. */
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
  template?: Template | string;
  /** The name under which the template was found; null for one given as an option. */
  tplName: string | null = '';
  /** The fields by their running number, in the order in which the template placed them. */
  fields = new Map<number, Field>();
  /** Fields that belong to another field of the view. */
  nestedFields = new Map<number, Field>();
  /** View whose templates serve the field types that have none for this view. */
  fallbackFieldTemplate = 'detail';
  primary = false;
  /** Name by which the server knows which fields to send. */
  dataView?: string | null;
  modulePlural = '';
  moduleSingular = '';

  /** Names of the fields to load for the view. */
  getFieldNames(_module?: string): string[] {
    return [];
  }

  /** The definition of every field that the view shows, by name. */
  getFields(_module?: string, _model?: TarvoBean): Record<string, FieldDefinition> {
    return {};
  }

  /** The field of that name, of that record when one is given. */
  getField(_name: string, _model?: TarvoBean): Field | undefined {
    return undefined;
  }

  /** A panel's entry for a field; with the flag also an entry inside a fieldset. */
  getFieldMeta(_name: string, _includeNested = false): ViewField | undefined {
    return undefined;
  }

  /** Lays values over a panel's entry for a field. */
  setFieldMeta(_name: string, _values: Partial<ViewField>): void {}
}
