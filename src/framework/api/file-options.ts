import { app } from '../app';
import type { FileUrlOptions } from './urls';

/** File URLs carry a token, because an image or a link sends no headers. The download token is preferred. */
export function getFileOptions(): FileUrlOptions {
  const passDownloadToken = Boolean(app.api.getDownloadToken());
  return { htmlJsonFormat: false, passOAuthToken: !passDownloadToken, passDownloadToken };
}
