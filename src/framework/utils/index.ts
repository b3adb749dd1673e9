export { formatNameLocale, formatNameModel } from './names';
export { formatNumberLocale, unformatNumberStringLocale } from './number-format';
export { formatNumber, unformatNumberString } from './numbers';
export { deepCopy, getChangedProps } from './objects';
export { hardRefresh } from './page';
export { isSortable } from './sorting';
export {
  capitalize,
  capitalizeHyphenated,
  classify,
  escapeHtml,
  formatString,
  isValidEmailAddress,
} from './text';
export { doWhen, getTimestamp } from './timing';
export { buildUrl, stripHttpPrefix } from './urls';
export { generateUUID } from './uuid';
export { changed, isEmptyValue } from './values';
export { versionCompare } from './versions';
