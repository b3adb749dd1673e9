/** The customer's name at the identity service. */
export const TENANT_NAME = 'sample';

/** The customer as the CRM server names it to clients. */
export const TENANT = `vtq:${TENANT_NAME}:iam:eu:1:tenant`;
