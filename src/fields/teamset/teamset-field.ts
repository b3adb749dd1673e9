import { TarvoField } from '../base/tarvo-field';
import type { ListText } from '../list-text';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    teamset: typeof TeamsetField;
  }
}

/** The teams that may see the record. */
export class TeamsetField extends TarvoField {
  static override listText?: ListText = joinTeams;

  override format(value: unknown): unknown {
    return joinTeams(value);
  }
}

/** The names of the teams, the primary one first. */
function joinTeams(value: unknown): string {
  const teams = Array.isArray(value) ? value.map(Object) : [];
  return [...teams.filter((team) => team.primary), ...teams.filter((team) => !team.primary)]
    .map(({ name, name_2 }) => [name, name_2].filter(Boolean).join(' '))
    .join(', ');
}
