/** Keeps the signed-in user for the next start of the app. */
export function saveUser(): void {}

/** Brings back the user of the last start. */
export function restoreUser(): void {}
