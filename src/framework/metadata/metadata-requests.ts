import { HttpError } from '../api/http-error';
import type { MetadataRequest } from '../api/rest-client';
import { app } from '../app';
import { buildUrl } from '../utils';
import { lookUp } from './look-up';
import type { LabelFile, Metadata } from './metadata-types';

/** Ends a sync when the server has no metadata or labels to give. */
export const SYNC_FAILED = { code: 'sync_failed', label: 'ERR_SYNC_FAILED' };

export function requestMetadata(request: Omit<MetadataRequest, 'callbacks'>): Promise<Metadata | undefined> {
  return new Promise((resolve, reject) => {
    app.api.getMetadata({ ...request, callbacks: { success: resolve, error: reject } });
  });
}

/** Reads the labels in the user's language, which becomes the language of the app. */
export async function requestLabels(metadata: Metadata, wanted?: string): Promise<LabelFile> {
  const files = metadata.ordered_labels ?? metadata.labels ?? {};
  const language = await chooseLanguage(files, wanted);
  const file = lookUp(files, language);
  if (!file) throw SYNC_FAILED;
  const labels = await app.api.callAsync('read', buildUrl(file)).catch(failSync);
  // Only now: a language without its labels would look as if nothing were left to load.
  app.lang.setCurrentLanguage(language);
  // Like all metadata, labels are taken as the server sends them.
  return labels as LabelFile;
}

async function chooseLanguage(files: Record<string, string>, wanted?: string): Promise<string> {
  const { default: fallback = '' } = files;
  app.lang.setDefaultLanguage(fallback);
  const language = [wanted, app.user.getLanguage()].find((code) => code && lookUp(files, code));
  // The answer brings the hash that later requests carry. A failure is reported, and ends no sync.
  if (!language && fallback && app.user.id) {
    await new Promise((resolve) => app.user.updateLanguage(fallback, resolve));
  }
  return language || fallback;
}

function failSync(error: unknown): never {
  throw error instanceof HttpError ? Object.assign(error, SYNC_FAILED) : error;
}
