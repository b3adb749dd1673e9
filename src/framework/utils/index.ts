import { formatNameLocale, formatNameModel } from './names';
import { formatNumberLocale, unformatNumberStringLocale } from './number-format';
import { formatNumber, unformatNumberString } from './numbers';
import { deepCopy, getChangedProps } from './objects';
import { hardRefresh, setCookie } from './page';
import { isSortable } from './sorting';
import {
  capitalize,
  capitalizeHyphenated,
  classify,
  escapeHtml,
  formatString,
  isValidEmailAddress,
} from './text';
import { doWhen, getTimestamp } from './timing';
import { buildUrl, stripHttpPrefix } from './urls';
import { generateUUID } from './uuid';
import { changed, isEmptyValue } from './values';
import { versionCompare } from './versions';

export {
  buildUrl,
  capitalize,
  capitalizeHyphenated,
  classify,
  deepCopy,
  doWhen,
  escapeHtml,
  formatNameLocale,
  formatNameModel,
  formatNumber,
  formatNumberLocale,
  formatString,
  generateUUID,
  getChangedProps,
  getTimestamp,
  hardRefresh,
  isSortable,
  isValidEmailAddress,
  stripHttpPrefix,
  unformatNumberString,
  unformatNumberStringLocale,
  versionCompare,
};

/** The framework's functions as extensions reach them. The app's own code imports them. */
export const utils = {
  buildUrl,
  capitalize,
  capitalizeHyphenated,
  changed,
  classify,
  cookie: { setCookie },
  deepCopy,
  doWhen,
  escapeHtml,
  formatNameLocale,
  formatNameModel,
  formatNumber,
  formatNumberLocale,
  formatString,
  generateUUID,
  getChangedProps,
  getTimestamp,
  hardRefresh,
  isEmptyValue,
  isSortable,
  isValidEmailAddress,
  stripHttpPrefix,
  unformatNumberString,
  unformatNumberStringLocale,
  versionCompare,
};

declare module '../app' {
  interface Services {
    utils: typeof utils & {
      /** Asked first for the route of a module, record and action. */
      customBuildRoute?: (module: unknown, id?: string, action?: string) => string | undefined;
    };
  }
}
