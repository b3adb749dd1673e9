/** Makes the page look to the app like the web view of a phone: its name, and how it is held. */
export function imitateWebView(userAgent: string): void {
  Object.defineProperty(navigator, 'userAgent', { value: userAgent });
  const lying = matchMedia('(orientation: landscape)');
  Object.defineProperty(window, 'orientation', { get: () => (lying.matches ? 90 : 0) });
  lying.addEventListener('change', () => window.dispatchEvent(new Event('orientationchange')));
}
