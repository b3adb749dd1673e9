import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';

/**
 * Invites the same guests to the copy of a call or meeting. Copying the record has also copied its guests, but these
 * copies don't exist on the server.
 */
export function inviteGuestsOf(source: TarvoBean, copy: TarvoBean): void {
  const [present, guests] = [source, copy].map((record) => record.getRecords('invitees'));
  if (!present || !guests) return;
  guests.remove([...guests.models]);
  guests.resetDelta();
  guests.add(
    present.map(({ id, module, attributes: { name, _link, _erased_fields } }) =>
      app.data.createBean(module, { id, name, _link, _erased_fields }),
    ),
  );
}
