import { mapValues } from 'lodash-es';
import { HttpLayer } from '../../framework/api/http-layer';
import { app } from '../../framework/app';
import { BASE_HASH } from '../../framework/metadata/base/base-metadata';
import { lookUp } from '../../framework/metadata/look-up';
import { deepCopy } from '../../framework/utils';
import { membersOf } from '../../framework/utils/members';
import { logError } from '../logger';

/**
 * Loads the app's own labels in the language of the user, or else of the device, for the time before the first
 * sync. Without them the built-in English ones stay.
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
  // What a server has sent stays in force.
  if (app.metadata.get()._hash === BASE_HASH) app.metadata.set(deepCopy(app.baseMetadata));
}

function getDeviceLanguage(): string {
  return app.lang.getLanguage() || navigator.language || app.clientInfo.device.locale || '';
}

/** The end of the label file's name: "_fr_CA" for "fr_ca_quebec" when the configuration maps "fr_ca" to "fr_CA". */
export function getLanguageSuffix(language: string): string {
  const { transMap } = app.config;
  let code = language.toLowerCase().replaceAll('-', '_');
  while (code) {
    const name = lookUp(transMap ?? {}, code);
    if (name) return `_${name}`;
    code = code.slice(0, Math.max(0, code.lastIndexOf('_')));
  }
  return '';
}
