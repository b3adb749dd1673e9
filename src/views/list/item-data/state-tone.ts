/** How a state looks: well ended, ended without success, or still going on. */
export type StateTone = 'good' | 'over' | 'open';

/** Values of status fields after which nothing more happens to a record. */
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
