import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import { membersOf } from '../../framework/utils/members';
import { describeUser } from '../navigation/navigation-history';
import { Stores } from '../stores/settings-store';
import { showFileUploadAlert } from './file-upload-alert';

declare module '../stores/settings-store' {
  interface GeneralSettings {
    /** Files that are being saved with a new record. */
    uploads?: Upload[];
  }
}

interface Upload {
  module: string;
  id: string;
  field: string;
  fileName: string;
  /** Who was saving it. Others can have signed in since. */
  user: string;
}

const UPLOADS = { store: Stores.SETTINGS, name: 'uploads' } as const;

/** Records that the app is still saving. Nothing has interrupted their uploads. */
const running = new Set<string>();

/** Notes a file that the device doesn't keep, so that its loss doesn't go unnoticed if the app is closed meanwhile. */
export function noteUpload(upload: Omit<Upload, 'user'>): void {
  running.add(upload.id);
  const others = app.settingsStore.getSetting(UPLOADS) ?? [];
  app.settingsStore.setSetting({ ...UPLOADS, value: [...others, { ...upload, user: describeUser() }] });
}

/** The user knows what has become of the record's files. */
export function forgetUploads(id: string): void {
  running.delete(id);
  const uploads = app.settingsStore.getSetting(UPLOADS);
  const others = uploads?.filter((upload) => upload.id !== id);
  if (others?.length) app.settingsStore.setSetting({ ...UPLOADS, value: others });
  else if (uploads) app.settingsStore.removeSetting(UPLOADS);
}

/** Tells the user about files that were lost because the app was closed while it saved their record. */
export async function tellOfInterruptedUploads(): Promise<void> {
  for (const upload of app.settingsStore.getSetting(UPLOADS) ?? []) {
    const { module, id, field, user } = upload;
    if (running.has(id) || user !== describeUser()) continue;
    const url = app.api.buildURL(module, 'read', { id }, { fields: field });
    const answer = await app.api.callAsync('read', url).catch((error) => error);
    const isLost = answer instanceof HttpError && app.error.isAccessError(answer);
    // Without an answer, the next start asks again.
    if (answer instanceof Error && !isLost) return;
    forgetUploads(id);
    if (isLost) showFileUploadAlert({ ...upload, id: undefined, error: answer });
    else if (!membersOf(answer)[field]) showFileUploadAlert({ ...upload, error: undefined });
  }
}
