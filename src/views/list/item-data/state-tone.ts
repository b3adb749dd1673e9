/** How a state looks: completed, ended without success, or open. */
export type StateTone = 'good' | 'over' | 'open';

/** Final values of status fields. */
const ENDS: Record<string, StateTone> = {
  'Closed Won': 'good',
  Completed: 'good',
  Converted: 'good',
  Held: 'good',
  Closed: 'good',
  'Closed Lost': 'over',
  'Not Held': 'over',
  Dead: 'over',
  Deferred: 'over',
  Duplicate: 'over',
  Rejected: 'over',
};

export function getStateTone(value: unknown): StateTone {
  return ENDS[String(value)] ?? 'open';
}
