import { pick } from 'lodash-es';
import { app } from '../../app';
import type { ServerConfig } from '../metadata-types';

/**
 * Keeps the server settings that the app uses. They override the app's own settings, so all others must be removed.
 * Settings that have already been reduced don't change.
 */
export function reduceServerConfig(config: ServerConfig): ServerConfig {
  return {
    ...pick(config, 'localSecurity'),
    ...app.localSecurityManager.processConfig(config),
    offlineEnabled: Boolean(config.offlineEnabled),
    leadConvActivityOpt: config.leadConvActivityOpt,
    activityStreamsEnabled: Boolean(config.activityStreamsEnabled),
    pushNotification: config.pushNotification ?? { enabled: false },
    maps: config.maps,
    connectors: config.connectors,
    inboundEmailCaseSubjectMacro: config.inboundEmailCaseSubjectMacro,
    defaultCurrencySignificantDigits: config.defaultCurrencySignificantDigits,
    defaultDecimalSeparator: config.defaultDecimalSeparator,
    defaultNumberGroupingSeparator: config.defaultNumberGroupingSeparator,
  };
}
