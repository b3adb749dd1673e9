import { getHashCode, getInitials } from '../../../app/utils/plain-text';
import type { TarvoBean } from '../../../framework/records/tarvo-bean';

/** The initials or letters that represent a record, and their background color. */
export interface RecordBadge {
  initials: string;
  color: string;
}

/** Color names from the modules' palette. */
const COLORS = ['ocean', 'green', 'purple', 'orange', 'pacific', 'pink'];

/**
 * Records that can receive e-mails, such as people and companies, have their own badge. All others use the badge of
 * their module.
 */
export function getRecordBadge(record: TarvoBean, name: string): RecordBadge | undefined {
  if (!record.getFieldDefinition('email')) return undefined;
  return getPersonBadge(record.id ?? name, name);
}

export function getPersonBadge(id: string, name: string): RecordBadge {
  const color = COLORS[Math.abs(getHashCode(id)) % COLORS.length] ?? '';
  return { initials: getInitials(name), color };
}
