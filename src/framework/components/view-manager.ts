import { isString } from 'lodash-es';
import { app } from '../app';
import type { ComponentDefinition, ComponentMetadata } from '../metadata/metadata-types';
import { Bean } from '../records/bean';
import { AlertView } from './alert-view';
import { Component, type ComponentOptions } from './component';
import { type ClassLookup, type ClassMembers, type ComponentClass, findClass } from './component-classes';
import { Field, type FieldOptions } from './field';
import { type CommonLayoutOptions, Layout } from './layout';
import { type CommonViewOptions, View } from './view';

declare module '../app' {
  interface Services {
    view: ViewManager;
  }
}

export type ViewClass<Type extends View = View> = ComponentClass<Type>;
export type LayoutClass<Type extends Layout = Layout> = ComponentClass<Type>;
export type FieldClass<Type extends Field = Field> = ComponentClass<Type>;

interface ClassByKind {
  view: ViewClass;
  layout: LayoutClass;
  field: FieldClass;
}

export type ComponentKind = keyof ClassByKind;

/** Options of a new view. `name` can also be its class. */
export interface NewViewOptions extends CommonViewOptions {
  name?: string | ViewClass;
  type?: string | ViewClass;
}

/** Options of a new layout. `name` can also be its class. */
export interface NewLayoutOptions extends CommonLayoutOptions {
  name?: string | LayoutClass;
  type?: string | LayoutClass;
}

/** The declared options of a component, without its index signature. */
type DeclaredOptions<Type extends { options: object }> = {
  [Name in keyof Type['options'] as string extends Name
    ? never
    : Name extends 'name'
      ? never
      : Name]: Type['options'][Name];
};

interface PluginQuestion extends ClassLookup {
  type?: 'view' | 'layout';
  name?: string;
  plugin?: string;
}

/** Finds the classes of components by name, and creates and starts components. */
export class ViewManager {
  // The base classes, also for extensions
  readonly Component = Component;
  readonly View = View;
  readonly Layout = Layout;
  readonly Field = Field;
  readonly AlertView = AlertView;
  /** The app's own base classes, used for all names without a class. */
  TarvoView: ViewClass = View;
  TarvoLayout: LayoutClass = Layout;
  TarvoField: FieldClass = Field;
  /** Set by extensions to replace these base classes. */
  CustomTarvoView?: ViewClass;
  CustomTarvoLayout?: LayoutClass;

  /** Classes declared by extensions, by names such as "MobileAccountsRecordView". */
  readonly views = new Map<string, ViewClass>();
  readonly layouts = new Map<string, LayoutClass>();

  readonly #finders: {
    [Kind in ComponentKind]: (name: string, lookup: ClassLookup) => ClassByKind[Kind];
  } = {
    view: (name, lookup) =>
      findClass(
        { kind: 'View', classes: this.views, fallback: this.CustomTarvoView ?? this.TarvoView },
        name,
        lookup,
      ),
    layout: (name, lookup) =>
      findClass(
        { kind: 'Layout', classes: this.layouts, fallback: this.CustomTarvoLayout ?? this.TarvoLayout },
        name,
        lookup,
      ),
    field: (baseType, { module }) =>
      app.componentRegistry.getFieldClass({ baseType, module }) ?? this.TarvoField,
  };

  #fieldId = 0;

  /** Creates a view from its name or class. With a class, the options are type-checked. */
  createView<Type extends View>(options: DeclaredOptions<Type> & { name: ViewClass<Type> }): Type;
  createView(options: NewViewOptions & { name?: string }): View;
  createView(options: NewViewOptions): View {
    const settings = complete(options, (...place) => app.metadata.getView(...place));
    const name = findClassAmong(options.type, options.name) ?? settings.type ?? '';
    const module = settings.loadModule ?? settings.module;
    return this._createComponent(this.declareComponent('view', name, { module }), settings);
  }

  /** Creates a layout from its name or class. Call `initComponents` to create its children. */
  createLayout<Type extends Layout>(options: NewLayoutOptions & { name: LayoutClass<Type> }): Type;
  createLayout(options: NewLayoutOptions): Layout;
  createLayout(options: NewLayoutOptions): Layout {
    const settings = complete(options, (...place) => app.metadata.getLayout(...place));
    const name = findClassAmong(options.type, options.name) ?? settings.type ?? '';
    const module = settings.loadModule ?? settings.module;
    return this._createComponent(this.declareComponent('layout', name, { module }), settings);
  }

  /** Creates a field and adds it to its view. */
  createField(options: FieldOptions): Field {
    const { view, viewDefs, def, nested } = options;
    const context = options.context ?? view.context ?? app.controller.context;
    const model = options.model ?? context?.get('model');
    const module =
      options.module ?? (model instanceof Bean ? model.module : undefined) ?? context?.get('module') ?? '';
    const fieldClass = this.declareComponent('field', viewDefs?.type ?? def?.type ?? '', { module });
    this.#fieldId += 1;
    const settings = { ...options, context, model, module, sfId: this.#fieldId };
    let field: Field;
    try {
      field = this._createComponent(fieldClass, settings);
    } catch (error) {
      field = this.#createFailedField(error, settings);
    }
    (nested ? view.nestedFields : view.fields).set(field.sfId, field);
    return field;
  }

  /** Takes the place of a field whose class fails. Rendering it reports the error, and the others still render. */
  #createFailedField(error: unknown, settings: FieldOptions): Field {
    const prepareTemplate = () => {
      throw error;
    };
    return Object.assign(this._createComponent(this.declareComponent('field', 'base'), settings), {
      prepareTemplate,
    });
  }

  /** The running number of the last field. */
  getFieldId(): number {
    return this.#fieldId;
  }

  /**
   * The class for a name. If a class is passed instead of the name, it's returned. Extensions can pass the module and
   * the following options as separate arguments.
   */
  declareComponent<Kind extends ComponentKind>(
    kind: Kind,
    name: string | ClassByKind[Kind],
    where: ClassLookup | string | null = {},
    ...[controller, overwrite, onPlatform]: [ClassMembers?, boolean?, string?]
  ): ClassByKind[Kind] {
    const listed = { module: isString(where) ? where : '', controller, overwrite, platform: onPlatform };
    const lookup: ClassLookup = isString(where) || !where ? listed : where;
    const platform = lookup.platform ?? app.config.platform;
    return isString(name) ? this.#finders[kind](name, { ...lookup, platform }) : name;
  }

  /** Creates, starts and binds every component of the app. */
  _createComponent<Type extends Component>(
    componentClass: ComponentClass<Type>,
    options: ComponentOptions,
  ): Type {
    const component = new componentClass(options).init();
    component.bindDataChange();
    return component;
  }

  // For extensions

  /** Whether the class of a view or layout uses a plugin. */
  componentHasPlugin({ type, name, plugin, ...lookup }: PluginQuestion): boolean | null {
    if (!type || !name || !plugin) {
      app.logger.error('componentHasPlugin requires type, name, and plugin parameters');
      return null;
    }
    const componentClass = this.declareComponent(type, name, lookup);
    return new componentClass().plugins?.includes(plugin) ?? false;
  }

  /** Removes the classes declared by extensions. */
  reset(): void {
    this.views.clear();
    this.layouts.clear();
  }
}

function findClassAmong<Class extends ComponentClass>(
  ...choices: (string | Class | undefined)[]
): Class | undefined {
  return choices.find((choice) => typeof choice === 'function');
}

interface NamedOptions extends ComponentOptions {
  name?: unknown;
  type?: unknown;
  loadModule?: string;
  def?: ComponentDefinition;
}

/** Adds missing options from the context and the metadata. */
function complete<Options extends NamedOptions, Meta extends ComponentMetadata>(
  options: Options & { meta?: Meta },
  getMeta: (module: string | undefined, name: string, loadModule?: string) => Meta | undefined,
) {
  const context = options.context ?? app.controller.context;
  const module = options.module ?? context?.get('module');
  const name = [options.name, options.type].find(isString);
  const known = options.meta ?? (name ? getMeta(module, name, options.loadModule) : undefined);
  const meta = options.def?.xmeta ? { ...known, ...options.def.xmeta } : known;
  const type = isString(options.type) ? options.type : name && (meta?.type ?? name);
  return { ...options, context, module, name, meta, type };
}
