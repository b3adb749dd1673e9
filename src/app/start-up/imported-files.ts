import { isMatch, pick } from 'lodash-es';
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
    const callback = ({ cancel }: { cancel?: unknown }) => {
      // The phone may report a file again. Without a session, the form opens after the sign-in.
      const isOpen = isMatch({ ...app.navigation.history.getCurrentStep()?.data }, data);
      if (cancel && !isOpen && app.api.isAuthenticated()) offerAgain(file);
    };
    app.controller.openFromOutside({ url, data, initiator: NavigationInitiator.LIST, callback });
    return;
  }
  const module = app.lang.getModuleName('Notes', { plural: true });
  const messages = app.lang.get('ERR_ACCESS_SPECIFIC_MODULE', undefined, { module });
  app.alert.show('access_error', { level: 'error', messages, autoClose: true });
  forgetFile(file);
}

/** The user first wants to finish the form that was open when the file came. */
async function offerAgain(file: Partial<ImportedFile>): Promise<void> {
  await app.interruptions.untilFree();
  if (!app.api.isAuthenticated()) return;
  const question = app.lang.get('LBL_SHARED_FILE_CONFIRM', undefined, { filename: file.filename });
  if (await app.dialogs.showConfirm(question, { action: app.lang.get('LBL_ATTACHMENT_ADD') }))
    navigateFileImport(file);
  else forgetFile(file);
}

function forgetFile({ filename }: Partial<ImportedFile>): void {
  if (filename) app.deviceServices.removeCachedDoc([{ filename }]);
}
