import { pickBy } from 'lodash-es';
import { type DashletType, dashletTypes } from '../dashboards/dashlet-types';

/** The dashlets that depend on the server's version. All others depend on the tabs that the server defines. */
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
