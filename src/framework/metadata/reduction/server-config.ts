import { pick } from 'lodash-es';
import { app } from '../../app';
import type { ServerConfig } from '../metadata-types';

/**
 * The part of the server's settings that the app follows. They go over the app's own, so everything else has to
 * stay out. Settings that were reduced before stay as they are.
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
