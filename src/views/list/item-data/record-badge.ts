import { getHashCode, getInitials } from '../../../app/utils/plain-text';
import type { TarvoBean } from '../../../framework/records/tarvo-bean';

/** The letters that stand for a record, on a colour of its own. */
export interface RecordBadge {
  initials: string;
  color: string;
}

/** Names from the modules' palette. */
const COLORS = ['ocean', 'green', 'purple', 'orange', 'pacific', 'pink'];

/** People and companies have a badge of their own: whoever can be written to. All others have that of their module. */
export function getRecordBadge(record: TarvoBean, name: string): RecordBadge | undefined {
  if (!record.getFieldDefinition('email')) return undefined;
  return getPersonBadge(record.id ?? name, name);
}

export function getPersonBadge(id: string, name: string): RecordBadge {
  const color = COLORS[Math.abs(getHashCode(id)) % COLORS.length] ?? '';
  return { initials: getInitials(name), color };
}
