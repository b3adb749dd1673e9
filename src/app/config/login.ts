/** Settings for signing in: what the login screen offers, and the identity service for single sign-on. */
export const loginSettings = {
  /** The user can change the server's address. */
  editable: true,
  /** The identity service. The placeholder `{tenantVtq}` stands for the customer's name. */
  idm: {
    clientId: 'vtq:{tenantVtq}:iam:::app:native:00000000-0000-4000-8000-000000000000',
    clientSecret: '',
    clientType: 'public',
    stsKnownConfigUrlSuffix: '/.well-known/openid-configuration',
    redirectUri: 'http://localhost:8000/consumer',
    responseType: 'code',
    approvalPrompt: 'auto',
    scope: ['offline', 'profile', 'email', 'address', 'phone', 'https://korvelcrm.example/auth/crm'],
  },
  defaultServerUrl: '',
  /** Switches every server address to HTTPS, unless it starts with "no-ssl://". */
  useHttps: true,
  externalLoginVisible: true,
  externalLoginOnly: false,
  /** How many servers the app remembers besides the default one. */
  loginSettingsLimit: 5,
  /** How long to wait for the server when signing out, in milliseconds. */
  logoutTimeout: 3000,
};

/** Signing in with a fingerprint or face. */
export const localSecurity = {
  enabled: true,
  minServerVersion: '7.2',
  maxAllowedPasswordAttempt: 3,
  touchIdForLoginEnabled: true,
  passkeyEnabled: false,
  touchIdForPasskeyEnabled: false,
};
