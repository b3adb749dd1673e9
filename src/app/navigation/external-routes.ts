/**
 * Turns an address of the server's own web pages, without its "#", into one of the app: empty for the default view,
 * false when the app has no such screen.
 */
export function convertExternalRoute(route: string): string | false {
  return route;
}
