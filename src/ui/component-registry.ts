import { app } from '../framework/app';
import type { AlertView } from '../framework/components/alert-view';
import type { ComponentClass } from '../framework/components/component-classes';
import type { FieldClass, ViewClass } from '../framework/components/view-manager';

declare module '../framework/app' {
  interface Services {
    componentRegistry: ComponentRegistry;
  }
}

/**
 * The views that others look up: base type to class. Whoever registers a view declares it here by merging, so
 * that a lookup gives the right class.
 */
export interface ViewTypes {
  alert: typeof AlertView;
}

/** The fields that others look up: base type to class. */
// biome-ignore lint/suspicious/noEmptyInterface: filled by the rooms that register fields
export interface FieldTypes {}

type ClassOf<Types, Type extends string, Other> = Type extends keyof Types ? Types[Type] : Other;

export interface Lookup<Type extends string = string> {
  baseType: Type;
  /** A class registered for this module comes first. */
  module?: string;
  /** Answers with the app's base class when nothing is registered. */
  shouldReturnDefault?: boolean;
}

export interface Registration {
  cmp: ComponentClass;
  /** Without it the class takes the place of its nearest registered ancestor. */
  baseType?: string;
  module?: string;
}

/** The classes of one base type: one for all modules, and those of single modules. */
interface Entry {
  base?: ComponentClass;
  variants: Map<string, ComponentClass>;
}

type Table = Map<string, Entry>;

/** Finds view and field classes by base type, such as "edit" or "relate", and module. */
export class ComponentRegistry {
  readonly #views: Table = new Map();
  readonly #fields: Table = new Map();

  getViewClass<Type extends string>(
    lookup: Type | Lookup<Type>,
  ): ClassOf<ViewTypes, Type, ViewClass> | undefined {
    const { shouldReturnDefault, ...place }: Lookup =
      typeof lookup === 'string' ? { baseType: lookup } : lookup;
    const found = find(this.#views, place) ?? (shouldReturnDefault ? app.view.TarvoView : undefined);
    // What is registered under a base type is of the class that the table of types names.
    return found as ClassOf<ViewTypes, Type, ViewClass> | undefined;
  }

  getFieldClass<Type extends string>({
    shouldReturnDefault,
    ...place
  }: Lookup<Type>): ClassOf<FieldTypes, Type, FieldClass> | undefined {
    const found = find(this.#fields, place) ?? (shouldReturnDefault ? app.view.TarvoField : undefined);
    return found as ClassOf<FieldTypes, Type, FieldClass> | undefined;
  }

  /** Enters a class; an earlier one under the same base type and module is replaced. */
  registerComponent({ cmp, baseType, module }: Registration): void {
    const table = isFieldClass(cmp) ? this.#fields : this.#views;
    if (baseType) enter(table, baseType, cmp, module);
    else takeAncestorsPlace(table, cmp, module);
  }
}

function isFieldClass(cmp: ComponentClass): boolean {
  return cmp === app.view.Field || cmp.prototype instanceof app.view.Field;
}

function find(table: Table, { baseType, module }: Lookup): ComponentClass | undefined {
  const entry = table.get(baseType);
  return (module ? entry?.variants.get(module) : undefined) ?? entry?.base;
}

function enter(table: Table, baseType: string, cmp: ComponentClass, module?: string): void {
  const entry: Entry = table.get(baseType) ?? { variants: new Map() };
  table.set(baseType, entry);
  if (module) entry.variants.set(module, cmp);
  else entry.base = cmp;
}

/**
 * Puts a class wherever its nearest registered ancestor stands: with a module as that module's variant, else in
 * the ancestor's place.
 */
function takeAncestorsPlace(table: Table, cmp: ComponentClass, module?: string): void {
  let ancestor: unknown = cmp;
  let places: Place[] = [];
  while (typeof ancestor === 'function' && !places.length) {
    places = findPlaces(table, ancestor);
    ancestor = Reflect.getPrototypeOf(ancestor);
  }
  for (const place of places) enter(table, place.baseType, cmp, module ?? place.module);
}

interface Place {
  baseType: string;
  module?: string;
}

function findPlaces(table: Table, cmp: unknown): Place[] {
  return [...table].flatMap(([baseType, { base, variants }]) => {
    const modules = [...variants].filter(([, variant]) => variant === cmp).map(([module]) => module);
    return [...(base === cmp ? [undefined] : []), ...modules].map((module) => ({ baseType, module }));
  });
}
