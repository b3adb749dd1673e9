import { omit } from 'lodash-es';
import { Context } from '../../framework/records/context';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { LayoutDefinition, PlacedDefinition } from './screen-options';

/** Members of a definition that say how a layout is built, not what it is about. */
const LAYOUT_MEMBERS = [
  'animateRender',
  'appendTo',
  'baseType',
  'cacheDisabled',
  'headerConfig',
  'isDynamic',
  'isRecordScreen',
  'isRootScreen',
  'layoutClass',
  'type',
  'views',
] satisfies (keyof LayoutDefinition)[];

/** The data of a screen: a record, or a list of records. A parent record that is loaded already comes along. */
export function prepareContext(definition: PlacedDefinition, parentModel?: TarvoBean): Context {
  const { module, parentModule, mixed } = definition;
  const context = new Context(omit(definition, LAYOUT_MEMBERS)).prepare();
  if (parentModel) context.set({ parentModel });
  if (!module && !parentModule && !mixed) context.setFetch(false);
  return context;
}
