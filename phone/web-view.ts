/** Makes the page look like a phone's web view to the app: its user agent and its orientation. */
export function imitateWebView(userAgent: string): void {
  Object.defineProperty(navigator, 'userAgent', { value: userAgent });
  const lying = matchMedia('(orientation: landscape)');
  Object.defineProperty(window, 'orientation', { get: () => (lying.matches ? 90 : 0) });
  lying.addEventListener('change', () => window.dispatchEvent(new Event('orientationchange')));
}
