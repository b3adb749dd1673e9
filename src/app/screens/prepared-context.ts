import { omit } from 'lodash-es';
import { Context } from '../../framework/records/context';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { LayoutDefinition, PlacedDefinition } from './screen-options';

/** Members of a definition that describe how to build a layout, not what it shows. */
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
  'openAgain',
  'returnsWithBack',
  'type',
  'views',
] satisfies (keyof LayoutDefinition)[];

/**
 * Creates the context of a screen, with its record or list of records. Reuses a parent record that is already loaded.
 */
export function prepareContext(definition: PlacedDefinition, parentModel?: TarvoBean): Context {
  const { module, parentModule, mixed } = definition;
  const context = new Context(omit(definition, LAYOUT_MEMBERS)).prepare();
  if (parentModel) context.set({ parentModel });
  if (!module && !parentModule && !mixed) context.setFetch(false);
  return context;
}
