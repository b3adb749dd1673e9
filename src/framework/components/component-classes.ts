import { compact, isFunction, omitBy, pickBy } from 'lodash-es';
import { capitalize, capitalizeHyphenated } from '../utils/text';
import type { Component, ComponentOptions } from './component';

export type ComponentClass<Type extends Component = Component> = new (options?: ComponentOptions) => Type;

/** The members of a class that an extension defines as a plain object. */
export interface ClassMembers {
  /** Name, without the platform, of the class to extend instead of the default one. */
  extendsFrom?: string;
  [member: string]: unknown;
}

/** Options for finding the class of a view or layout. */
export interface ClassLookup {
  module?: string;
  /** For example "mobile". */
  platform?: string;
  /** Members of a class to declare if none exists under the name. */
  controller?: ClassMembers;
  /** Declares the class again even if it exists. */
  overwrite?: boolean;
}

/** The classes of one kind of component, by names such as "MobileAccountsRecordView". */
export interface ClassFamily<Class> {
  kind: 'View' | 'Layout';
  classes: Map<string, Class>;
  /** Used for all names without a class. */
  fallback: Class;
}

/**
 * Finds the class of a component, for example "record" in Accounts: the module's own class, or a new one with the given
 * members, or the class that all modules share.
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
  ];
  const [base = fallback] = compact(shared.map((each) => classes.get(each)));
  if (!controller) return base;
  const parent = controller.extendsFrom && classes.get(prefix + controller.extendsFrom);
  const declared = extendClass(parent || base, controller);
  classes.set(`${prefix}${module}${suffix}`, declared);
  return declared;
}

/** Creates a class from an extension's members. Methods go on the prototype, values are set on each instance. */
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
  // The compiler can't infer that the new class has all members of its base class.
  return Extended as unknown as Class;
}
