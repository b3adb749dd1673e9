import { isString } from 'lodash-es';
import { awaitAnswer } from '../api/await-answer';
import { HttpError } from '../api/http-error';
import type { MetadataRequest } from '../api/rest-client';
import { app } from '../app';
import { buildUrl } from '../utils';
import { lookUp } from './look-up';
import type { LabelFile, Metadata } from './metadata-types';

/** Reported when the server returns no metadata or labels. */
export const SYNC_FAILED = { code: 'sync_failed', label: 'ERR_SYNC_FAILED' };

export function requestMetadata(request: Omit<MetadataRequest, 'callbacks'>): Promise<Metadata | undefined> {
  return awaitAnswer((callbacks) => app.api.getMetadata({ ...request, callbacks }));
}

/** Loads the labels in the wanted language, or in the user's. */
export async function requestLabels(
  metadata: Metadata,
  wanted?: string,
): Promise<{ labels: LabelFile; language: string }> {
  const files = metadata.ordered_labels ?? metadata.labels ?? {};
  const language = await chooseLanguage(files, wanted);
  const file = lookUp(files, language);
  if (!file) throw SYNC_FAILED;
  const labels = readLabelFile(await app.api.callAsync('read', buildUrl(file)).catch(failSync));
  return { labels, language };
}

/** Some servers send the file as a text that contains the JSON. Like all metadata, labels aren't checked. */
function readLabelFile(answer: unknown): LabelFile {
  try {
    return (isString(answer) ? JSON.parse(answer) : answer) as LabelFile;
  } catch {
    throw SYNC_FAILED;
  }
}

async function chooseLanguage(files: Record<string, string>, wanted?: string): Promise<string> {
  const { default: fallback = '' } = files;
  app.lang.setDefaultLanguage(fallback);
  const language = [wanted, app.user.getLanguage()].find((code) => code && lookUp(files, code));
  // The response contains the hash for later requests. A failure is reported but doesn't stop the sync.
  if (!language && fallback && app.user.id) {
    await new Promise((resolve) => app.user.updateLanguage(fallback, resolve));
  }
  return language || fallback;
}

function failSync(error: unknown): never {
  throw error instanceof HttpError ? Object.assign(error, SYNC_FAILED) : error;
}
