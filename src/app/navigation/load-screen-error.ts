/** Why a screen can't be shown. */
export const LoadScreenError = {
  NO_DASHBOARDS_MODULE: 1,
  NO_DASHBOARD: 2,
  NO_DASHLET: 3,
  NO_MODULE: 4,
  NO_CREATE_ACCESS: 5,
  NO_OFFLINE_MODE: 6,
  NEED_LOGIN: 7,
  CONVERT_ROUTE_HAPPENED: 8,
  CONVERT_ROUTE_ERROR: 9,
  NEED_APP_SYNC: 10,
  UNKNOWN_STEP: 11,
  DUPLICATE_NAVIGATION_ACTION: 12,
} as const;

/**
 * The union of the numbers above, so a new reason is included automatically. Without `as const`,
 * it would widen to `number`.
 */
export type LoadScreenErrorCode = (typeof LoadScreenError)[keyof typeof LoadScreenError];
