import type { Component, ComponentOptions } from './component';
import type { Field, FieldOptions } from './field';
import type { CommonLayoutOptions, Layout } from './layout';
import type { CommonViewOptions, View } from './view';

declare module '../app' {
  interface Services {
    view: ViewManager;
  }
}

export type ComponentKind = 'view' | 'layout' | 'field';
export type ComponentClass<Type extends Component = Component> = new (options?: ComponentOptions) => Type;
export type ViewClass<Type extends View = View> = ComponentClass<Type>;
export type LayoutClass<Type extends Layout = Layout> = ComponentClass<Type>;
export type FieldClass<Type extends Field = Field> = ComponentClass<Type>;

/** Options of a new view; its class may stand in the place of its name. */
export interface NewViewOptions extends CommonViewOptions {
  name?: string | ViewClass;
  type?: string | ViewClass;
}

/** Options of a new layout; its class may stand in the place of its name. */
export interface NewLayoutOptions extends CommonLayoutOptions {
  name?: string | LayoutClass;
  type?: string | LayoutClass;
}

/** Finds the class of a component by its name, and makes and starts components. */
export declare class ViewManager {
  Component: typeof Component;
  View: typeof View;
  Layout: typeof Layout;
  Field: typeof Field;
  /** The app's own base classes, which serve every name that has no class of its own. */
  TarvoView?: ViewClass;
  TarvoLayout?: LayoutClass;
  TarvoField?: FieldClass;

  createView<Type extends View>(options: NewViewOptions & { name: ViewClass<Type> }): Type;
  createView(options: NewViewOptions): View;
  createLayout<Type extends Layout>(options: NewLayoutOptions & { name: LayoutClass<Type> }): Type;
  createLayout(options: NewLayoutOptions): Layout;
  createField(options: FieldOptions): Field;
  /** The running number of the field made last. */
  getFieldId(): number;
  reset(): void;
}
