import type { DashletSettings } from '../../app/dashboards/dashlet-entry';
import { getEffectiveType } from '../../app/dashboards/dashlet-types';
import { app } from '../../framework/app';
import { membersOf } from '../../framework/utils/members';

/** Returns the path of a tile's icon in the configuration. */
export function getDashletIcon(settings: DashletSettings): string {
  const { type = '' } = settings;
  const custom = app.tarvo.dashboards.getDashletTypeRegistry().get(type)?.iconKey;
  if (custom) return custom;
  const path = getPath(type, settings);
  const icon = path.reduce<unknown>((icons, name) => membersOf(icons)[name], app.config.ui.icons.dashlets);
  return ['dashlets', ...(typeof icon === 'string' ? path : ['default'])].join('.');
}

function getPath(type: string, settings: DashletSettings): string[] {
  if (getEffectiveType(settings) === 'tabbed-dashlet') return ['tabbed-dashlet', type];
  if (type === 'cloud-drive') return [type, String(settings.drive_type)];
  return type === 'report-dashlet' ? [type, 'icon'] : [type];
}
