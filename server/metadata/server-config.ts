/** The settings of the server that its clients follow. */
export const serverConfig: Record<string, unknown> = {
  offlineEnabled: true,
  activityStreamsEnabled: true,
  leadConvActivityOpt: 'move',
  pushNotification: { enabled: false },
  maps: {
    enabled_modules: ['Accounts'],
    unitType: 'km',
    modulesData: { Accounts: { mappingType: 'moduleFields' } },
  },
  connectors: { docusign: { enabled: false } },
  inboundEmailCaseSubjectMacro: '[CASE:%1]',
  defaultCurrencySignificantDigits: 2,
  defaultDecimalSeparator: '.',
  defaultNumberGroupingSeparator: ',',
};
