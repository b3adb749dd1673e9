import { isObject } from 'lodash-es';
import { membersOf } from '../../framework/utils/members';
import { getHashCode } from '../utils/plain-text';

/** Settings of a dashlet from the server. Each kind of dashlet reads further ones. */
export interface DashletSettings {
  type?: string;
  module?: string;
  /** Label key of the title. */
  label?: string;
  template?: string;
  /** Whose records it shows: the user's, or their teams'. */
  visibility?: unknown;
  [setting: string]: unknown;
}

/** One dashlet of a dashboard. */
export interface DashletEntry {
  id: string;
  view: DashletSettings;
  context?: { module?: string };
}

/** Collects the dashlets of a dashboard. Older dashboards have them in rows, newer ones in a flat list. */
export function readDashlets(metadata: unknown): DashletEntry[] {
  const { dashlets, components } = membersOf(metadata);
  const rows = toList(components).flatMap((component) => toList(membersOf(component).rows));
  return [...toList(dashlets), ...rows.flatMap(toList)].flatMap((entry) => readEntry(entry) ?? []);
}

function toList(value: unknown): unknown[] {
  return isObject(value) ? Object.values(value) : [];
}

function readEntry(entry: unknown): DashletEntry | undefined {
  const { id, view, context } = membersOf(entry);
  if (!isObject(view)) return undefined;
  const { type, name, module, label }: DashletSettings = { ...view };
  const settings: DashletSettings = {
    ...view,
    type: toText(type) ?? toText(name),
    module: toText(module) ?? toText(membersOf(context).module),
    label: toText(label),
  };
  if (settings.type === 'cloud-drive') settings.drive_type ||= 'google';
  return {
    id: String(id || generateDashletId(view)),
    view: settings,
    ...(isObject(context) && { context }),
  };
}

function toText(value: unknown): string | undefined {
  return value && typeof value === 'string' ? value : undefined;
}

/**
 * Generates an id that stays the same between fetches, because the user's choices for a dashlet are stored under it.
 */
export function generateDashletId(settings: object): string {
  return String(Math.abs(getHashCode(Object.values(settings).join(''))));
}
