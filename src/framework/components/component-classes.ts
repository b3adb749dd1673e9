import { compact, isFunction, omitBy, pickBy } from 'lodash-es';
import { capitalize, capitalizeHyphenated } from '../utils/text';
import type { Component, ComponentOptions } from './component';

export type ComponentClass<Type extends Component = Component> = new (options?: ComponentOptions) => Type;

/** The members of a class that an extension gives as a plain object. */
export interface ClassMembers {
  /** Name, without the platform, of the class to extend in place of the usual one. */
  extendsFrom?: string;
  [member: string]: unknown;
}

/** Where the class of a view or layout is looked up. */
export interface ClassLookup {
  module?: string;
  /** "mobile", for example. */
  platform?: string;
  /** Members of a class to declare under the name, when there is none yet. */
  controller?: ClassMembers;
  /** Declares the class anew also when there is one. */
  overwrite?: boolean;
}

/** The classes of one kind of component by name, such as "MobileAccountsRecordView". */
export interface ClassFamily<Class> {
  kind: 'View' | 'Layout';
  classes: Map<string, Class>;
  /** Serves every name without a class. */
  fallback: Class;
}

/**
 * Finds the class of the component "record" of Accounts: the module's own, else one declared from the given
 * members, else the one that serves the name in every module.
 */
export function findClass<Class extends ComponentClass>(
  { kind, classes, fallback }: ClassFamily<Class>,
  name: string,
  { module = '', platform = 'base', controller, overwrite }: ClassLookup,
): Class {
  const prefix = capitalize(platform);
  const suffix = capitalizeHyphenated(name) + kind;
  const own = classes.get(`${prefix}${module}Custom${suffix}`) ?? classes.get(`${prefix}${module}${suffix}`);
  if (own && !(controller && overwrite)) return own;
  const shared = [
    `${prefix}Custom${suffix}`,
    prefix + suffix,
    `BaseCustom${suffix}`,
    `Base${suffix}`,
    suffix,
    `BaseBase${kind}`,
    `CustomTarvo${kind}`,
  ];
  const [base = fallback] = compact(shared.map((each) => classes.get(each)));
  if (!controller) return base;
  const parent = controller.extendsFrom && classes.get(prefix + controller.extendsFrom);
  const declared = extendClass(parent || base, controller);
  classes.set(`${prefix}${module}${suffix}`, declared);
  return declared;
}

/** Makes a class of an extension's members: its methods are inherited, its values each component's own. */
function extendClass<Class extends ComponentClass>(base: Class, members: ClassMembers): Class {
  const values = omitBy(members, isFunction);
  const Base: ComponentClass = base;
  const Extended = class extends Base {
    constructor(options?: ComponentOptions) {
      super(options);
      Object.assign(this, values);
    }
  };
  Object.assign(Extended.prototype, pickBy(members, isFunction));
  // The compiler doesn't see that the new class has all that its base has.
  return Extended as unknown as Class;
}
