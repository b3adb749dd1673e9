import { omit, sortBy } from 'lodash-es';
import { generateUUID } from '../../framework/utils/uuid';
import type { PlacedDefinition } from './screen-options';

/** What differs between two visits of the same screen. */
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

/** The text under which a layout is kept: definitions that can share a layout have the same. */
export function getLayoutCacheId({ layoutClass, ...definition }: PlacedDefinition): string {
  // A layout that was asked for by its class is never asked for again, unless the class says so.
  if (layoutClass) return (layoutClass.config?.enableCache && layoutClass._layoutId) || generateUUID();
  const members = sortBy(Object.entries(omit(definition, VISIT_MEMBERS)), ([name]) => name);
  return JSON.stringify(Object.fromEntries(members));
}

const KINDS_NOT_KEPT = ['associate', 'pickerlist'];

/** Whether a layout can serve again when its screen is opened the next time. */
export function canKeepLayout({
  cacheDisabled,
  isDynamic,
  baseType,
  subType = '',
}: PlacedDefinition): boolean {
  return !cacheDisabled && !isDynamic && baseType !== 'edit' && !KINDS_NOT_KEPT.includes(subType);
}
