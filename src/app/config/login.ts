/** Signing in: what the login screen offers, and the identity service behind single sign-on. */
export const loginSettings = {
  /** The user can change the server's address. */
  editable: true,
  /** The identity service. `{tenantVtq}` stands for the customer's own name there. */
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
  /** Turns every server address into a secure one, unless it is written with "no-ssl://". */
  useHttps: true,
  externalLoginVisible: true,
  externalLoginOnly: false,
  /** Servers remembered besides the default one. */
  loginSettingsLimit: 5,
  /** Milliseconds that the server has to take note of a sign-out. */
  logoutTimeout: 3000,
};

/** Signing in with a finger or a face. */
export const localSecurity = {
  enabled: true,
  minServerVersion: '7.2',
  maxAllowedPasswordAttempt: 3,
  touchIdForLoginEnabled: true,
  passkeyEnabled: false,
  touchIdForPasskeyEnabled: false,
};
