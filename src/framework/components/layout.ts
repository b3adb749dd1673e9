import { compact, isString, union } from 'lodash-es';
import { app } from '../app';
import { callAndGoOn } from '../call-safely';
import type { ComponentDefinition, ComponentMetadata, LayoutMetadata } from '../metadata/metadata-types';
import { Context } from '../records/context';
import { membersOf } from '../utils/members';
import { Component, type ComponentOptions } from './component';
import type { FieldSettings } from './field-settings';
import { type LoadOptions, loadContext } from './load-context';
import { render, type Template } from './template-registry';
import type { View } from './view';

export interface CommonLayoutOptions extends ComponentOptions {
  label?: string;
  meta?: LayoutMetadata;
  /** The layout's entry in the metadata of its parent layout. */
  def?: ComponentDefinition;
  /** Module whose templates and metadata the layout uses if its own module has none. */
  loadModule?: string;
}

/** Options of a new layout. */
export interface LayoutOptions extends CommonLayoutOptions {
  name?: string;
  type?: string;
}

/** A component that contains views and other layouts, as listed in its metadata. */
export class Layout extends Component {
  declare options: LayoutOptions;
  declare context: Context;
  declare meta: LayoutMetadata;
  type = '';
  name = '';
  label = '';
  template?: Template;
  _components: (View | Layout)[] = [];
  /** Definitions of the children that are only created on request. */
  _componentsMeta?: ComponentDefinition[];
  /** The definitions of the children that exist. Layouts create their children when they start, or when asked to. */
  readonly #made = new Set<ComponentDefinition>();

  override initialize(options: LayoutOptions): void {
    app.plugins.attach(this, 'layout');
    super.initialize(options);
    this.meta = this.#holdBackChildren(options.meta ?? {});
    this.type = this.meta.type ?? options.type ?? '';
    this.name = this.meta.name ?? options.name ?? this.type;
    this.label = this.meta.label ?? String(options.def?.label ?? options.label ?? '');
    this.template = this.#findTemplate(options);
    if (this.template) {
      this.$el.append(render(this.template, this, options.templateOptions));
      this.placeComponentsFromTemplate();
    }
    this.listenTo(app.events, 'app:locale:change', this.render);
  }

  #holdBackChildren(meta: LayoutMetadata): LayoutMetadata {
    if (!meta.lazy_loaded) return meta;
    this._componentsMeta = meta.components;
    return { ...meta, components: [] };
  }

  #findTemplate({ loadModule }: LayoutOptions): Template | undefined {
    const names = this.meta.template ? [this.meta.template] : [this.name, this.type];
    const templates = [this.module, loadModule].flatMap((module) =>
      names.map((name) => app.template.getLayout(name, module)),
    );
    return templates.find(Boolean);
  }

  /** Inserts the children that the template has created. */
  placeComponentsFromTemplate(): void {
    const placeholders = this.$('span[cid]').get();
    for (const placeholder of placeholders) {
      const child = this._components.find(({ cid }) => cid === placeholder.getAttribute('cid'));
      if (child) placeholder.replaceWith(child.el);
    }
  }

  /**
   * Creates the children and their children: those of the given definitions, or those of the metadata that don't exist
   * yet.
   */
  initComponents(definitions?: ComponentDefinition[], context?: Context, module?: string): (View | Layout)[] {
    if (this.disposed) return [];
    const missing = definitions ?? this.meta.components?.filter((definition) => !this.#made.has(definition));
    const children = compact(
      missing?.map((definition) => this.#addComponentFromDef(definition, context, module)),
    );
    for (const child of children) if (child instanceof Layout) child.initComponents();
    this.trigger('init');
    return children;
  }

  #addComponentFromDef(
    definition: ComponentDefinition,
    context?: Context,
    module?: string,
  ): View | Layout | undefined {
    this.#made.add(definition);
    const child = this.createComponentFromDef(definition, context, module);
    if (child) this.addComponent(child);
    return child;
  }

  /** Creates the child with this name for the layout's template. Returns nothing if the metadata has none. */
  initComponentInTemplate(name: string): View | Layout | undefined {
    const definition = this.meta.components?.find((each) => getDefinedName(each) === name);
    if (!definition) return undefined;
    const [child] = this.initComponents([definition]);
    return child;
  }

  /** Creates one child. If the definition has a context, the child gets its own. */
  createComponentFromDef(
    def: ComponentDefinition,
    context = this.context,
    module = this.module,
  ): View | Layout | undefined {
    const { view, layout, loadModule, primary } = def;
    const ownContext = def.context ? getOwnContext(def.context, context) : undefined;
    const place = {
      context: ownContext ?? context,
      module: ownContext ? ownContext.get('module') : module,
      def,
      loadModule,
      layout: this,
    };
    if (isString(view)) return app.view.createView({ ...place, name: view, primary });
    if (view) return app.view.createView({ ...place, ...pickNames(view), primary: Boolean(view.primary) });
    if (isString(layout)) return app.view.createLayout({ ...place, name: layout });
    if (layout) return app.view.createLayout({ ...place, ...pickNames(layout) });
    app.logger.warn(`Invalid layout definition:\n${layout}`);
    return undefined;
  }

  /** Adds a component as the last child. */
  addComponent(child: View | Layout): void {
    child.layout ??= this;
    this._components.push(child);
    this._placeComponent(child);
  }

  /** Inserts a new child's element into the layout's. */
  protected _placeComponent(child: View | Layout): void {
    this.el.append(child.el);
  }

  getComponent(name: string): View | Layout | undefined {
    return this._components.find((child) => child.name === name);
  }

  protected override _render(): void {
    for (const child of this._components) child.render();
    if (this._components.length) return;
    app.logger.info(
      `Can't render anything because the layout has no components: ${this}\n` +
        'Either supply metadata or override Layout.render method',
    );
  }

  /** Loads the layout's own context, then all children. */
  override loadData(options: LoadOptions = {}): Promise<unknown> {
    if (this.disposed) return Promise.resolve();
    return Promise.all([
      loadContext(this.context, options),
      ...this._components.map((child) => child.loadData(options)),
    ]);
  }

  /** Names of the fields that the children need for a module. */
  getFieldNames(module = this.module): string[] {
    return union(...this.#getChildrenOf(module).map((child) => child.getFieldNames(module)));
  }

  getFields(module = this.module): Record<string, FieldSettings> {
    return Object.assign({}, ...this.#getChildrenOf(module).map((child) => child.getFields(module)));
  }

  #getChildrenOf(module: string | undefined): (View | Layout)[] {
    return this._components.filter((child) => child.module === module);
  }

  protected override _show(): void {
    super._show();
    this.#markChildrenVisible();
  }

  protected override _hide(): void {
    super._hide();
    this.#markChildrenVisible();
  }

  /** As in a view, the children keep their own state. */
  #markChildrenVisible(): void {
    for (const child of this._components) child.updateVisibleState(true);
  }

  protected override _dispose(): void {
    app.plugins.detach(this, 'layout');
    for (const child of this._components) callAndGoOn(() => child.dispose());
    this._components = [];
    super._dispose();
  }

  override toString(): string {
    return `layout-${this.options.type ?? this.options.name}-${super.toString()}`;
  }

  // For extensions

  /** Removes a child from the list. Its element stays on the page. */
  removeComponent(child: View | Layout | number): void {
    const index = typeof child === 'number' ? child : this._components.indexOf(child);
    const [removed] = index < 0 ? [] : this._components.splice(index, 1);
    if (removed) removed.layout = undefined;
  }
}

function getOwnContext(context: unknown, parent: Context): Context {
  return context instanceof Context ? context : parent.getChildContext(membersOf(context)).prepare();
}

/** Converts the inline description of a component to options. */
function pickNames<Meta extends ComponentMetadata>(meta: Meta): { meta: Meta; name?: string; type?: string } {
  return { meta, name: meta.name, type: meta.type };
}

function getDefinedName({ view, layout }: ComponentDefinition): string | undefined {
  const component = view ?? layout;
  return isString(component) ? component : (component?.name ?? component?.type);
}
