import { app } from '../app';
import type { FileUrlOptions } from './urls';

/** Addresses of files carry a token, since whoever opens them sends no headers: the one for downloads if there is one. */
export function getFileOptions(): FileUrlOptions {
  const passDownloadToken = Boolean(app.api.getDownloadToken());
  return { htmlJsonFormat: false, passOAuthToken: !passDownloadToken, passDownloadToken };
}
