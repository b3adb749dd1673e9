import { flattenViewFields } from '../../framework/metadata/view-field-maps';
import * as recordNames from '../../framework/records/record-names';
import { deepCopy } from '../../framework/utils';
import { _normalizeUrl, resolveUrl, urlHasProtocolRegExp } from '../../framework/utils/urls';
import { downloadFile } from '../../plugins/download-file';
import { getSplitPhoneNumbers } from '../../plugins/phone-numbers';
import { migrateKeyValueStore } from '../stores/migrate-key-value-store';
import { calendar } from './calendar';
import { camera } from './camera';
import { addCollectionFieldValidator } from './collection-validation';
import * as connection from './connection';
import * as events from './events';
import { humanFileSize } from './file-size';
import * as files from './files';
import * as filesInRecords from './files-in-records';
import { forExtensions } from './for-extensions';
import * as forecasts from './forecasts';
import * as imageQuality from './image-quality';
import { toggleKeyboardOverlayFix } from './keyboard-overlay-fix';
import { korvelLogic } from './korvel-logic';
import { lastState } from './last-state';
import * as markup from './markup';
import { modelSearchUtils } from './model-search';
import * as modules from './modules';
import * as page from './page';
import { pickFile, triggerFileInputClick } from './pick-file';
import * as plainText from './plain-text';
import { promise, wrapAsyncCallback } from './promises';
import { parseQueryString } from './query-string';
import * as quotes from './quotes';
import { readFile } from './read-file';
import * as records from './records';
import { resizeImage } from './resize-image';
import { buildRoute } from './routes';
import * as values from './values';

/** The app's utility functions for extensions. The app itself imports them from their modules. */
export const utils = {
  _normalizeUrl,
  ...connection,
  ...events,
  ...forecasts,
  ...markup,
  ...modules,
  ...page,
  ...quotes,
  ...recordNames,
  ...records,
  ...plainText,
  ...values,
  ...forExtensions,
  addCollectionFieldValidator,
  buildRoute,
  calendar,
  camera,
  deepClone: deepCopy,
  fileUtils: {
    ...files,
    ...filesInRecords,
    ...imageQuality,
    downloadFile,
    pickFile,
    readFile,
    resizeImage,
    triggerFileInputClick,
  },
  flattenViewFields,
  getSplitPhoneNumbers,
  humanFileSize,
  isEmptyValue: values.isEmptyOrBoolean,
  korvelLogic,
  lastState,
  migrateKeyValueStore,
  modelSearchUtils,
  parseQueryString,
  promise,
  resolveUrl,
  toggleKeyboardOverlayFix,
  urlHasProtocolRegExp,
  wrapAsyncCallback,
};
