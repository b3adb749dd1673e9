import { omit, sortBy } from 'lodash-es';
import { generateUUID } from '../../framework/utils/uuid';
import type { OpenAgain, PlacedDefinition } from './screen-options';

export type LayoutCacheId = string | OpenAgain;

/** Members that may differ between two visits of the same screen. */
const VISIT_MEMBERS = [
  'animateRender',
  'appendTo',
  'child',
  'context',
  'dashletId',
  'data',
  'headerConfig',
  'isRecordVisible',
  'view',
  'views',
];

/** Returns the cache key of a layout. Definitions that can share a layout have the same key. */
export function getLayoutCacheId({ layoutClass, ...definition }: PlacedDefinition): LayoutCacheId {
  // A screen on top of another one returns as the user has left it. When they open it themselves, it starts anew.
  if (definition.isDynamic && definition.openAgain) return definition.openAgain;
  // A layout requested by its class is only reused if the class allows it.
  if (layoutClass) return (layoutClass.config?.enableCache && layoutClass._layoutId) || generateUUID();
  const members = sortBy(Object.entries(omit(definition, VISIT_MEMBERS)), ([name]) => name);
  return JSON.stringify(Object.fromEntries(members));
}

const KINDS_NOT_KEPT = ['associate', 'pickerlist'];

/** Returns whether a layout can be reused when its screen opens again. */
export function canKeepLayout({
  cacheDisabled,
  isDynamic,
  returnsWithBack,
  baseType,
  subType = '',
}: PlacedDefinition): boolean {
  const canReturn = !isDynamic || returnsWithBack === true;
  return !cacheDisabled && canReturn && baseType !== 'edit' && !KINDS_NOT_KEPT.includes(subType);
}
