import { HASH_KEYS } from '../../framework/api/tokens';
import { app } from '../../framework/app';

/** Stores the hashes of metadata and preferences where requests read them: on a phone, that's next to the tokens. */
export function updateAuthStore(): void {
  const hashes = { 'meta:hash': app.metadata.getHash(), 'userpref:hash': app.user.get('_hash') };
  if (app.isNative && app.keychain) Object.assign(app.keychain.oauth, hashes);
  else for (const [key, hash] of Object.entries(hashes)) app.cache.set(key, hash);
  app.api.isSyncDue = false;
}

/** Sends requests without the hashes. The server then answers them even if a sync is due. */
export function withholdHashes(keys = HASH_KEYS): void {
  for (const key of keys) {
    app.cache.cut(key);
    app.keychain?.cut(key);
  }
}
