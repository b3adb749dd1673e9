import { app } from '../app';

/** An address that the server gave, made absolute against the site's address. */
export function buildUrl(url: string): string {
  const site = app.config.siteUrl;
  if (!site || /^([a-z][a-z\d+.-]*:)?\/\//i.test(url)) return url;
  return `${site.replace(/\/+$/, '')}/${url.replace(/^\/+/, '')}`;
}

/** The address without its "http://" or "https://". */
export function stripHttpPrefix(url: string): string {
  return url.replace(/^https?:\/\//i, '');
}
