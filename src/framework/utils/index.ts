export { hardRefresh } from './browser';
export { formatNameLocale, formatNameModel } from './names';
export { formatNumberLocale, unformatNumberStringLocale } from './number-format';
export { formatNumber, unformatNumberString } from './numbers';
export { changed, deepCopy, getChangedProps, isEmptyValue } from './objects';
export { isSortable } from './sorting';
export {
  capitalize,
  capitalizeHyphenated,
  classify,
  escapeHtml,
  formatString,
  isValidEmailAddress,
} from './text';
export { doWhen, getChangesStart, getTimestamp } from './timing';
export { buildUrl, stripHttpPrefix } from './urls';
export { generateUUID } from './uuid';
export { versionCompare } from './versions';
