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
 * that a lookup gives the right class and a misspelt one doesn't compile.
 */
export interface ViewTypes {
  alert: typeof AlertView;
}

export type ViewName = keyof ViewTypes;

/** The fields that others look up: base type to class. */
// biome-ignore lint/suspicious/noEmptyInterface: filled by the rooms that register fields
export interface FieldTypes {}

type ClassOf<Types, Type extends string, Other> = Type extends keyof Types ? Types[Type] : Other;

/** Where a class stands. */
export interface Place<Type extends string = string> {
  baseType: Type;
  /** A class registered for this module comes first. */
  module?: string;
}

export interface Lookup<Type extends string = string> extends Place<Type> {
  /** Answers with the app's base class when nothing is registered. */
  shouldReturnDefault?: boolean;
}

export interface Registration {
  cmp: ComponentClass;
  /** Without it the class takes the place of its nearest registered ancestor. */
  baseType?: string;
  module?: string;
}

/** A registration of the app itself, under a name that has its type. */
export interface ViewRegistration extends Registration {
  baseType: ViewName;
}

/** Keeps the place of a class that comes with an area. */
interface Reservation {
  area: string;
}

type Slot = ComponentClass | Reservation;

/** The classes of one base type: one for all modules, and those of single modules. */
interface Entry {
  base?: Slot;
  variants: Map<string, Slot>;
}

type Table = Map<string, Entry>;

/** Finds view and field classes by base type, such as "edit" or "relate", and module. */
export class ComponentRegistry {
  readonly #views: Table = new Map();
  readonly #fields: Table = new Map();

  /** The class of a view that the app knows by name. It is an error to ask before its area is loaded. */
  getViewClass<Name extends ViewName>(lookup: Name | Lookup<Name>): ViewTypes[Name] | undefined {
    // What is registered under a base type is of the class that the table of types names.
    return this.findViewClass(lookup) as ViewTypes[Name] | undefined;
  }

  /** The same for a name that comes from an address, the server or an extension. */
  findViewClass(lookup: string | Lookup): ViewClass | undefined {
    const { shouldReturnDefault, ...place } = toLookup(lookup);
    const slot = find(this.#views, place);
    if (isReserved(slot)) {
      const name = [place.baseType, place.module].filter(Boolean).join(' of ');
      throw new Error(`The view "${name}" comes with the area "${slot.area}", which is not loaded yet.`);
    }
    return (slot ?? (shouldReturnDefault ? app.view.TarvoView : undefined)) as ViewClass | undefined;
  }

  /** Whether there is such a view, loaded or not. */
  hasView(lookup: ViewName | Place): boolean {
    return find(this.#views, toLookup(lookup)) !== undefined;
  }

  /** Whether the module has a view of its own there, loaded or not. */
  hasOwnView({ baseType, module = '' }: Place): boolean {
    return this.#views.get(baseType)?.variants.has(module) ?? false;
  }

  /** Whether a view is of the class that stands there. No view is of a class that isn't loaded. */
  isKindOf(view: unknown, lookup: ViewName | Place<ViewName>): boolean {
    const slot = find(this.#views, toLookup(lookup));
    return typeof slot === 'function' && view instanceof slot;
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

  // Areas

  /** Notes that a view exists, and which area brings it. */
  reserveView({ baseType, module }: Place, area: string): void {
    enter(this.#views, baseType, { area }, module);
  }

  /** Enters a class that an area brings, unless an extension has put its own there meanwhile. */
  fillIn(registration: Registration & Place): void {
    const { baseType, module, cmp } = registration;
    const entry = (isFieldClass(cmp) ? this.#fields : this.#views).get(baseType);
    const present = module ? entry?.variants.get(module) : entry?.base;
    if (!present || isReserved(present)) this.registerComponent(registration);
  }
}

function toLookup(lookup: string | Lookup): Lookup {
  return typeof lookup === 'string' ? { baseType: lookup } : lookup;
}

function isReserved(slot: Slot | undefined): slot is Reservation {
  return typeof slot === 'object';
}

function isFieldClass(cmp: ComponentClass): boolean {
  return cmp === app.view.Field || cmp.prototype instanceof app.view.Field;
}

function find(table: Table, { baseType, module }: Place): Slot | undefined {
  const entry = table.get(baseType);
  return (module ? entry?.variants.get(module) : undefined) ?? entry?.base;
}

function enter(table: Table, baseType: string, slot: Slot, module?: string): void {
  const entry: Entry = table.get(baseType) ?? { variants: new Map() };
  table.set(baseType, entry);
  if (module) entry.variants.set(module, slot);
  else entry.base = slot;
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

function findPlaces(table: Table, cmp: unknown): Place[] {
  return [...table].flatMap(([baseType, { base, variants }]) => {
    const modules = [...variants].filter(([, variant]) => variant === cmp).map(([module]) => module);
    return [...(base === cmp ? [undefined] : []), ...modules].map((module) => ({ baseType, module }));
  });
}
