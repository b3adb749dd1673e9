import { omit, sortBy } from 'lodash-es';
import { generateUUID } from '../../framework/utils/uuid';
import type { PlacedDefinition } from './screen-options';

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
export function getLayoutCacheId({ layoutClass, ...definition }: PlacedDefinition): string {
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
  baseType,
  subType = '',
}: PlacedDefinition): boolean {
  return !cacheDisabled && !isDynamic && baseType !== 'edit' && !KINDS_NOT_KEPT.includes(subType);
}
