/**
 * Identifies the app's release with two strings, which compare as text, not numbers.
 */
export const APP_VERSION = '61.0';
export const APP_BUILD = '737';
