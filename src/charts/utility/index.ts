/** The helper functions that `fravel.utility` exposes. */
export { isFunction } from '../base/accessors';
export { customTheme, defaultColor, getColor, getTextContrast } from './colours';
export {
  dateFormat,
  daysInMonth,
  getDateFormat,
  getDateFormatUTC,
  isValidDate,
  multiFormat,
  parseDatetime,
} from './dates';
export {
  angleToDegrees,
  angleToRadians,
  getAbsoluteXY,
  polarToCartesian,
  roundedRectangle,
  translation,
} from './geometry';
export { buildLocality } from './locality';
export { displayNoData } from './message';
export {
  countSigFigsAfter,
  countSigFigsBefore,
  isNumeric,
  NaNtoZero,
  numberFormat,
  numberFormatFixed,
  numberFormatPercent,
  numberFormatSI,
  numberFormatSIFixed,
  round,
  siDecimal,
  siValue,
  toBoolean,
  toNative,
} from './numbers';
export { functor, identity, optionsFunc, rebind } from './options';
export {
  colorLinearGradient,
  colorRadialGradient,
  createLinearGradient,
  createRadialGradient,
  createTexture,
  dropShadow,
} from './svg-definitions';
export {
  getTextBBox,
  isRTLChar,
  maxStringSetLength,
  stringEllipsify,
  stringSetLengths,
  stringSetThickness,
  strip,
} from './text';
export { resizeOnPrint, unResizeOnPrint, windowResize, windowSize, windowUnResize } from './window-hooks';
