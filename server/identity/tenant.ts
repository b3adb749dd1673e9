/** The customer's name at the identity service. */
export const TENANT_NAME = 'sample';

/** The customer's id, in the format that the CRM server sends to clients. */
export const TENANT = `vtq:${TENANT_NAME}:iam:eu:1:tenant`;
