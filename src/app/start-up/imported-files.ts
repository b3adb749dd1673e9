import { pick } from 'lodash-es';
import { app } from '../../framework/app';
import type { ImportedFile } from '../../plugins/native-calls';
import { NavigationInitiator } from '../navigation/navigation-initiator';

/** Called when another app shares a file. Keeps it until the user can work with it. */
export function onFileImportEvent(file: Partial<ImportedFile>): void {
  if (!file.fileUrl) return;
  if (app.isSynced && app.api.isAuthenticated()) navigateFileImport(file);
  else app.tarvo.nativeFileImportInfo = file;
}

/** Opens the waiting file, or asks the device whether the app was started with one. */
export function openPendingFile(): void {
  const { nativeFileImportInfo: file } = app.tarvo;
  app.tarvo.nativeFileImportInfo = undefined;
  if (file) navigateFileImport(file);
  else app.deviceServices.getImportedFileInfo((imported) => onFileImportEvent({ ...imported }));
}

/** Opens a new note with the file. */
export function navigateFileImport(file: Partial<ImportedFile>): void {
  if (app.metadata.getModule('Notes') && app.acl.hasAccess('create', 'Notes')) {
    const url = app.router.buildRoute('Notes', 'create');
    // The object may be an event, which has other members too.
    const data = pick(file, 'fileUrl', 'fileMimeType', 'filename');
    app.controller.openFromOutside({ url, data, initiator: NavigationInitiator.LIST });
    return;
  }
  const module = app.lang.getModuleName('Notes', { plural: true });
  const messages = app.lang.get('ERR_ACCESS_SPECIFIC_MODULE', undefined, { module });
  app.alert.show('access_error', { level: 'error', messages, autoClose: true });
  if (file.filename) app.deviceServices.removeCachedDoc([{ filename: file.filename }]);
}
