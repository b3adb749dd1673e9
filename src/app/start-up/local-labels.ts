import { mapKeys, mapValues } from 'lodash-es';
import { HttpLayer } from '../../framework/api/http-layer';
import { app } from '../../framework/app';
import { lookUp } from '../../framework/metadata/look-up';
import { BASE_HASH } from '../../framework/metadata/metadata-cache';
import { deepCopy } from '../../framework/utils';
import { membersOf } from '../../framework/utils/members';
import { logError } from '../logger';

/**
 * Loads the app's own labels for the time before the first sync, in the language of the user or the device. If that
 * fails, the built-in English labels stay.
 */
export async function loadLocalLabels(path: string): Promise<void> {
  const url = `${path}${getLanguageSuffix(getDeviceLanguage())}.json`;
  try {
    const file = await new HttpLayer().request({ url, headers: {}, dataType: 'json' });
    const { app_strings } = membersOf(file);
    app.baseMetadata.app_strings = {
      ...app.baseMetadata.app_strings,
      ...mapValues(membersOf(app_strings), String),
    };
  } catch (error) {
    logError(`Failed to load the labels ${url}: `, error);
  }
  // Don't replace labels from a server.
  if (app.metadata.get()._hash === BASE_HASH) app.metadata.set(deepCopy(app.baseMetadata));
}

function getDeviceLanguage(): string {
  return app.lang.getLanguage() || navigator.language || app.clientInfo.device.locale || '';
}

/**
 * Returns the suffix of the label file: "_fr_CA" for "fr_ca_quebec" if the configuration maps "fr_ca" or "fr-ca" to
 * "fr_CA".
 */
export function getLanguageSuffix(language: string): string {
  const transMap = mapKeys(app.config.transMap, (_name, code) => toCode(code));
  let code = toCode(language);
  while (code) {
    const name = lookUp(transMap, code);
    if (name) return `_${name}`;
    code = code.slice(0, Math.max(0, code.lastIndexOf('_')));
  }
  return '';
}

function toCode(language: string): string {
  return language.toLowerCase().replaceAll('-', '_');
}
