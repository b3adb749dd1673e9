/** Why a value can't be saved. {0} takes the limit, or the label of the field to compare with. */
export const validation = {
  ERROR_FIELD_REQUIRED: 'This field is required.',
  ERROR_MAXVALUE: 'This value must be {0} or less.',
  ERROR_MINVALUE: 'This value must be {0} or more.',
  ERROR_MAX_FIELD_LENGTH: 'This value must have {0} characters or fewer.',
  ERROR_MIN_FIELD_LENGTH: 'This value must have {0} characters or more.',
  ERROR_INTERVAL_INVALID: 'Repeat interval must be between 1 and 99',
  ERROR_NUMBER: 'This value must be a number.',
  ERROR_DATETIME: 'This value must be a valid date.',
  ERROR_IS_BEFORE: 'This date must be before {0}.',
  ERROR_IS_AFTER: 'This date must be after {0}.',
  ERROR_IS_GREATER_THAN: 'This value must be greater than {0}.',
  ERROR_IS_LESS_THAN: 'This value must be less than {0}.',
  ERR_MOBILE_EMAIL: 'Invalid email address',
  ERROR_EMAIL: 'Invalid email address: {email}',
  ERROR_PRIMARY_EMAIL: 'One email address must be the primary one.',
  ERROR_DUPLICATE_EMAIL: 'This email address is listed twice.',
};
