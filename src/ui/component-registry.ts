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
 * The registered views: base type to class. Code that registers a view adds it here by declaration merging, so that a
 * lookup returns the right class and a misspelled name doesn't compile.
 */
export interface ViewTypes {
  alert: typeof AlertView;
}

export type ViewName = keyof ViewTypes;

/** The registered fields: base type to class. */
// biome-ignore lint/suspicious/noEmptyInterface: the code that registers fields adds the members
export interface FieldTypes {}

type ClassOf<Types, Type extends string, Other> = Type extends keyof Types ? Types[Type] : Other;

/** Where a class is registered. */
export interface Place<Type extends string = string> {
  baseType: Type;
  /** A class registered for this module takes precedence. */
  module?: string;
}

export interface Lookup<Type extends string = string> extends Place<Type> {
  /** Returns the app's base class when nothing is registered. */
  shouldReturnDefault?: boolean;
}

export interface Registration {
  cmp: ComponentClass;
  /** Without it the class replaces its nearest registered ancestor. */
  baseType?: string;
  module?: string;
}

/** A registration by the app itself, under a name that has a type. */
export interface ViewRegistration extends Registration {
  baseType: ViewName;
}

/** Reserves the place of a class that belongs to an area. */
interface Reservation {
  area: string;
}

type Slot = ComponentClass | Reservation;

/** The classes of one base type: one for all modules, and one for each module that has its own. */
interface Entry {
  base?: Slot;
  variants: Map<string, Slot>;
  /** The app's own classes by module, which extensions may have replaced. */
  originals: Map<string | undefined, ComponentClass>;
}

type Table = Map<string, Entry>;

/** Finds view and field classes by base type, such as "edit" or "relate", and module. */
export class ComponentRegistry {
  readonly #views: Table = new Map();
  readonly #fields: Table = new Map();

  /** Returns the class of a view that the app knows by name. Throws if its area isn't loaded yet. */
  getViewClass<Name extends ViewName>(lookup: Name | Lookup<Name>): ViewTypes[Name] | undefined {
    // The class registered under a base type has the type that ViewTypes gives.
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

  /** Whether this view exists, loaded or not. */
  hasView(lookup: ViewName | Place): boolean {
    return find(this.#views, toLookup(lookup)) !== undefined;
  }

  /** Whether the module has its own view there, loaded or not. */
  hasOwnView({ baseType, module = '' }: Place): boolean {
    return this.#views.get(baseType)?.variants.has(module) ?? false;
  }

  /**
   * Whether a view is an instance of the registered class, or of the app's own one that an extension has replaced. Always
   * false while that class isn't loaded.
   */
  isKindOf(view: unknown, lookup: ViewName | Place<ViewName>): boolean {
    const place = toLookup(lookup);
    const { variants, originals } = this.#views.get(place.baseType) ?? {};
    const original = originals?.get(place.module && variants?.has(place.module) ? place.module : undefined);
    const classes = [find(this.#views, place), original];
    return classes.some((each) => typeof each === 'function' && view instanceof each);
  }

  getFieldClass<Type extends string>({
    shouldReturnDefault,
    ...place
  }: Lookup<Type>): ClassOf<FieldTypes, Type, FieldClass> | undefined {
    const found = find(this.#fields, place) ?? (shouldReturnDefault ? app.view.TarvoField : undefined);
    return found as ClassOf<FieldTypes, Type, FieldClass> | undefined;
  }

  /** Registers a class. It replaces an earlier one with the same base type and module. */
  registerComponent({ cmp, baseType, module }: Registration): void {
    const table = isFieldClass(cmp) ? this.#fields : this.#views;
    if (baseType) enter(table, baseType, cmp, module);
    else takeAncestorsPlace(table, cmp, module);
  }

  // Areas

  /** Records that a view exists, and which area contains it. */
  reserveView({ baseType, module }: Place, area: string): void {
    enter(this.#views, baseType, { area }, module);
  }

  /** Registers a class from an area, unless an extension has already registered its own. */
  fillIn(registration: Registration & Place): void {
    const { baseType, module, cmp } = registration;
    const entry = (isFieldClass(cmp) ? this.#fields : this.#views).get(baseType);
    entry?.originals.set(module, cmp);
    const present = module ? entry?.variants.get(module) : entry?.base;
    if (!present || isReserved(present)) this.registerComponent(registration);
  }

  // For extensions

  /** Returns a class from either table. */
  getCmpClass(table: 'view' | 'field', lookup: Lookup): ComponentClass | undefined {
    return table === 'field' ? this.getFieldClass(lookup) : this.findViewClass(lookup);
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
  const entry: Entry = table.get(baseType) ?? { variants: new Map(), originals: new Map() };
  table.set(baseType, entry);
  // The app registers its classes first.
  if (!isReserved(slot) && !entry.originals.has(module)) entry.originals.set(module, slot);
  if (module) entry.variants.set(module, slot);
  else entry.base = slot;
}

/**
 * Registers a class wherever its nearest registered ancestor is: as the variant of the given module, or else in place
 * of the ancestor.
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
