/** Makes the page look like a phone's web view to the app: its user agent and its orientation. */
export function imitateWebView(userAgent: string): void {
  Object.defineProperty(navigator, 'userAgent', { value: userAgent });
  // The media query also follows the height that the app sets for the page, so it doesn't always tell how the phone is held.
  Object.defineProperty(window, 'orientation', { get: () => (innerWidth > innerHeight ? 90 : 0) });
  const lying = matchMedia('(orientation: landscape)');
  lying.addEventListener('change', () => window.dispatchEvent(new Event('orientationchange')));
}
