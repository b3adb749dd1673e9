import { mapValues } from 'lodash-es';
import { app } from '../../framework/app';

declare module '../../framework/app' {
  interface Services {
    analyticsPendo: Analytics;
  }
}

/**
 * A service that counts how the app is used. A deployment with such a service sets its client here. Without one, the
 * app sends nothing.
 */
export interface AnalyticsClient {
  initialize(description: { visitor: Description; account: Description }): void;
  track(event: string, data?: object): void;
}

type Description = Record<string, unknown>;

const NO_CLIENT: AnalyticsClient = { initialize() {}, track() {} };

/** Defaults for details about the server that its vendor may not have filled in. */
const SERVER_INFO_DEFAULTS = {
  ...nameUnknown(
    'si_id si_name si_type si_tier si_customer_since si_sic_code si_employees_no si_managing_team si_partner_name ' +
      'si_partner_type si_account_record si_customer_region si_billing_country si_billing_state si_billing_city ' +
      'si_postal_code si_cloud_instance si_usage_designation si_no_of_licenses si_cloud_region ' +
      'si_upgrade_frequency si_db_size si_file_system_size si_sum_size',
  ),
  si_rli_enabled: 'unknown_rli_enabled',
  si_license_current: false,
  si_license_serve: false,
  si_license_sell: false,
  si_forecasts_is_setup: 'unknown_forcasts_is_setup',
  si_product_list: 'unknown_product_list',
  portal_active: 'unknown_portal_activated',
};

/** Describes the user and the server to the analytics service, and reports a few events. */
export class Analytics {
  /** For extensions. */
  readonly serverInfoDefaults: Readonly<Description> = SERVER_INFO_DEFAULTS;
  client = NO_CLIENT;
  #isOn = true;

  initialize(): void {
    this.#isOn = app.config.analytics.isPendoEnabled && app.config.scheme !== 'e2e';
    if (this.#isOn) this.client.initialize({ visitor: describeVisitor(), account: describeAccount() });
  }

  trackEvent(name: string, data?: object): void {
    if (this.#isOn) this.client.track(`tarvo_${name}`, data);
  }
}

export function describeVisitor(): Description {
  const { device, app: product } = app.clientInfo;
  const { user } = app;
  return {
    id: user.get('site_user_id') || 'unknown_user',
    user_type: user.get('type') || 'unknown_user_type',
    language: app.lang.getLanguage() || 'unknown_language',
    roles: joinNames(user.get('roles'), 'no_roles', 'unknown_roles'),
    licenses: joinNames(user.get('licenses'), 'no_licenses', 'no_licenses'),
    mobile_platform: device.platform || 'unknown_platform',
    mobile_os_version: device.osVersion || 'unknown_osVersion',
    mobile_version: product.productVersion || 'unknown_productVersion',
  };
}

export function describeAccount(): Description {
  const { config, supportedFeatures: features } = app;
  const server = app.metadata.getServerInfo();
  const { activityStreamsEnabled, leadConvActivityOpt } = app.metadata.getConfig();
  const currency = app.metadata.getCurrency(app.currency.getBaseCurrencyId());
  const { rebrandName, sdkVersion } = app.clientInfo.app;
  return {
    id: server.site_id || 'unknown_account',
    domain: config.siteUrl || 'unknown_domain',
    edition: server.flavor || 'unknown_edition',
    version: server.version || 'unknown_version',
    activity_streams_enabled: activityStreamsEnabled ? 'True' : 'False',
    list_view_items_per_page: config.maxQueryResult || 'unknown_list_view_items_per_page',
    lead_conversion_options: leadConvActivityOpt || 'unknown_lead_conversion_options',
    system_default_currency_code: currency?.iso4217 || 'unknown_system_default_currency_code',
    system_default_language: app.lang.getLanguage() || 'unknown_system_default_language',
    docuSignEnabled: features.docuSignEnabled,
    pushNotifications: features.pushNotifications,
    docMerges: features.docMerges,
    maps: features.maps,
    emails: features.emails,
    ...mapValues(SERVER_INFO_DEFAULTS, (fallback, name) => server[name] || fallback),
    ...(rebrandName !== 'tarvo' && {
      mobile_rebrand_name: rebrandName || 'unknown_rebrandName',
      mobile_sdk_version: sdkVersion || 'unknown_sdkVersion',
    }),
  };
}

function joinNames(names: unknown, none: string, unknown: string): string {
  if (!Array.isArray(names)) return unknown;
  return names.length ? names.join(',') : none;
}

function nameUnknown(names: string): Record<string, string> {
  return Object.fromEntries(names.split(' ').map((name) => [name, `unknown_${name}`]));
}
