import { app } from '../../framework/app';

/** Requests find the hashes of metadata and preferences where a phone keeps the tokens. */
export function updateAuthStore(): void {
  if (!app.isNative || !app.keychain) return;
  Object.assign(app.keychain.oauth, {
    'meta:hash': app.metadata.getHash(),
    'userpref:hash': app.user.get('_hash'),
  });
}
