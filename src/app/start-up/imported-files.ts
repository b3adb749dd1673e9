import { pick } from 'lodash-es';
import { app } from '../../framework/app';
import { NavigationInitiator } from '../navigation/navigation-initiator';

/** A file that the user has opened with the app. */
export interface ImportedFileInfo {
  fileUrl?: string;
  fileMimeType?: string;
  filename?: string;
}

/** A file has arrived from another app. Before the user can work with it, it waits. */
export function onFileImportEvent(file: ImportedFileInfo): void {
  if (!file.fileUrl) return;
  if (app.isSynced && app.api.isAuthenticated()) navigateFileImport(file);
  else app.tarvo.nativeFileImportInfo = file;
}

/** Opens the file that waits, or asks the device whether the app was opened with one. */
export function openPendingFile(): void {
  const { nativeFileImportInfo: file } = app.tarvo;
  app.tarvo.nativeFileImportInfo = undefined;
  if (file) navigateFileImport(file);
  else app.deviceServices.getImportedFileInfo((imported) => onFileImportEvent({ ...imported }));
}

/** Opens a new note with the file. */
export function navigateFileImport(file: ImportedFileInfo): void {
  if (app.metadata.getModule('Notes') && app.acl.hasAccess('create', 'Notes')) {
    const url = app.router.buildRoute('Notes', 'create');
    // The description may stand on an event, which has members of its own.
    const data = pick(file, 'fileUrl', 'fileMimeType', 'filename');
    app.controller.navigate({ url, data, initiator: NavigationInitiator.LIST });
    return;
  }
  const module = app.lang.getModuleName('Notes', { plural: true });
  const messages = app.lang.get('ERR_ACCESS_SPECIFIC_MODULE', undefined, { module });
  app.alert.show('access_error', { level: 'error', messages, autoClose: true });
  if (file.filename) app.deviceServices.removeCachedDoc([{ filename: file.filename }]);
}
