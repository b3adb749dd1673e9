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
// biome-ignore lint/suspicious/noEmptyInterface: filled by the rooms that register views
export interface ViewTypes {}

/** The fields that others look up: base type to class. */
// biome-ignore lint/suspicious/noEmptyInterface: filled by the rooms that register fields
export interface FieldTypes {}

export interface Lookup<Type extends string = string> {
  baseType: Type;
  /** A class registered for this module comes first. */
  module?: string;
  /** Answers with the app's base class when nothing is registered. */
  shouldReturnDefault?: boolean;
}

export interface Registration {
  cmp: ViewClass | FieldClass;
  /** Without it the class takes the place of its nearest registered ancestor. */
  baseType?: string;
  module?: string;
}

type Found<Types, Type extends string, Default> =
  (Type extends keyof Types ? Types[Type] : Default) | undefined;

/** Finds view and field classes by base type, such as "edit" or "relate", and module. */
export declare class ComponentRegistry {
  getViewClass<Type extends string>(lookup: Type | Lookup<Type>): Found<ViewTypes, Type, ViewClass>;
  getFieldClass<Type extends string>(lookup: Lookup<Type>): Found<FieldTypes, Type, FieldClass>;
  registerComponent(registration: Registration): void;
}
