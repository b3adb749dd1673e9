import type { ComponentDefinition, FieldDefinition, LayoutMetadata } from '../metadata/metadata-types';
import type { Context } from '../records/context';
import { Component, type ComponentOptions } from './component';
import type { Template } from './template-registry';
import type { View } from './view';

export interface CommonLayoutOptions extends ComponentOptions {
  label?: string;
  meta?: LayoutMetadata;
  def?: ComponentDefinition;
  loadModule?: string;
}

/** What a layout is made with. */
export interface LayoutOptions extends CommonLayoutOptions {
  name?: string;
  type?: string;
}

/** A component that holds views and other layouts, as its metadata lists them. */
export class Layout extends Component {
  declare options: LayoutOptions;
  declare context: Context;
  declare meta: LayoutMetadata;
  type = '';
  name = '';
  label = '';
  template?: Template;
  _components: (View | Layout)[] = [];

  /** Makes the children from their definitions, and theirs; the metadata's children when none are given. */
  initComponents(
    _definitions?: ComponentDefinition[],
    _context?: Context,
    _module?: string,
  ): (View | Layout)[] {
    return [];
  }

  createComponentFromDef(
    _definition: ComponentDefinition,
    _context?: Context,
    _module?: string,
  ): View | Layout | undefined {
    return undefined;
  }

  addComponent(_component: View | Layout, _definition?: ComponentDefinition): void {}

  /** Takes a child out of the layout; its element stays where it is. */
  removeComponent(_component: View | Layout | number): void {}

  getComponent(_name: string): View | Layout | undefined {
    return undefined;
  }

  getFieldNames(_module?: string): string[] {
    return [];
  }

  getFields(_module?: string): Record<string, FieldDefinition> {
    return {};
  }
}
