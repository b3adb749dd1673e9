/** The server settings that clients get. */
export const serverConfig: Record<string, unknown> = {
  activityStreamsEnabled: true,
  leadConvActivityOpt: 'move',
  pushNotification: { enabled: true },
  maps: {
    enabled_modules: ['Accounts', 'Contacts'],
    unitType: 'km',
    modulesData: {
      Accounts: { mappingType: 'moduleFields' },
      // A contact has the position of its account.
      Contacts: { mappingType: 'relateRecord', mappingRecord: { mapped_accounts: 'Accounts' } },
    },
  },
  connectors: { docusign: { enabled: true } },
  inboundEmailCaseSubjectMacro: '[CASE:%1]',
  defaultCurrencySignificantDigits: 2,
  defaultDecimalSeparator: '.',
  defaultNumberGroupingSeparator: ',',
};
