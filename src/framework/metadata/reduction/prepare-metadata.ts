import { versionCompare } from '../../utils';
import type { Metadata } from '../metadata-types';
import { reduceServerConfig } from './server-config';

const MAPS_IN_RADIUS_VERSION = '12.3';

/** Normalizes new metadata before it's compared with the app's. */
export function prepareMetadata(metadata: Metadata): void {
  hideUnusedRevenueLineItems(metadata);
  dropEmptyOverrides(metadata);
  offerSearchAroundMe(metadata);
  if (metadata.modules?.Emails) metadata.modules.Emails.activityStreamEnabled = false;
  if (metadata.config) metadata.config = reduceServerConfig(metadata.config);
}

/** If the server's opportunities have their own amounts, the line items aren't used. */
function hideUnusedRevenueLineItems({ modules, modules_info }: Metadata): void {
  const amountModule = modules?.Opportunities?.config?.opps_view_by;
  const lineItems = modules_info?.RevenueLineItems;
  if (!lineItems || !amountModule || amountModule === 'RevenueLineItems') return;
  lineItems.visible = false;
  lineItems.display_tab = false;
}

/** An empty value would delete the stored member. */
function dropEmptyOverrides(metadata: Metadata): void {
  metadata._override_values = metadata._override_values?.filter((name) => metadata[name]);
}

function offerSearchAroundMe({ filters, server_info }: Metadata): void {
  const distance = filters?.operators?.meta?.['maps-distance'];
  if (!distance || !versionCompare(server_info?.version, MAPS_IN_RADIUS_VERSION, '>=')) return;
  distance.$in_radius_from_coords ??= 'LBL_MAPS_IN_RADIUS_FROM_CURRENT_LOCATION';
}
