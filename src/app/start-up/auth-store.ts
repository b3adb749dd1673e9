import { app } from '../../framework/app';

/** Stores the hashes of metadata and preferences next to a phone's tokens, where requests read them. */
export function updateAuthStore(): void {
  if (!app.isNative || !app.keychain) return;
  Object.assign(app.keychain.oauth, {
    'meta:hash': app.metadata.getHash(),
    'userpref:hash': app.user.get('_hash'),
  });
}
