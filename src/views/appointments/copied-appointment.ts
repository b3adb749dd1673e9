import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { isRepeating, toRecordValues } from './recurrence-rule';

/** Completes a copy of a call or meeting. The copy of a later event starts its own series. */
export function completeAppointment(copy: TarvoBean, source: TarvoBean): void {
  copy.unset('repeat_parent_id');
  // Guests only get mails that the user has asked for.
  copy.set('send_invites', false);
  if (!isRepeating(copy.attributes)) copy.set(toRecordValues(copy.attributes));
  inviteGuestsOf(source, copy);
}

/**
 * Invites the same guests to the copy of a call or meeting. Copying the record has also copied its guests, but these
 * copies don't exist on the server.
 */
function inviteGuestsOf(source: TarvoBean, copy: TarvoBean): void {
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
