import { pickBy } from 'lodash-es';
import { type DashletType, dashletTypes } from '../dashboards/dashlet-types';

/** The dashlets that the app can show. Without the first server version that has it, a type is none of its own. */
const dashlets: Record<string, Pick<DashletType, 'minServerVersion' | 'supportedDataTypes'>> = pickBy(
  dashletTypes,
  'minServerVersion',
);

export const dashboards = {
  enabled: true,
  minServerVersion: '7.2',
  recordDashboardsEnabled: true,
  dashlets,
};
