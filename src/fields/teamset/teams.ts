import { isEmpty, partition } from 'lodash-es';
import { isOn } from '../../framework/utils/is-on';

/** A team that may see a record. */
export interface TeamEntry {
  id?: unknown;
  name?: unknown;
  /** The second part of the name. A user's private team has their first and last name. */
  name_2?: unknown;
  primary?: unknown;
  /** The team's members get additional rights to the record. */
  selected?: unknown;
}

/** Returns the teams of a record in order. */
export function readTeams(value: unknown): TeamEntry[] {
  return Array.isArray(value) ? value.filter((team) => !isEmpty(team)) : [];
}

/** Moves the primary team to the front. */
export function sortTeams(teams: TeamEntry[]): TeamEntry[] {
  return partition(teams, ({ primary }) => isOn(primary)).flat();
}

/** Compares as text, because ids arrive as text and as numbers. */
export function isTeam({ id }: TeamEntry, other: unknown): boolean {
  return String(id) === String(other);
}

/** Adds the new teams before the existing ones. */
export function addTeams(teams: TeamEntry[], chosen: TeamEntry[]): TeamEntry[] {
  const added = chosen.filter(({ id }) => !teams.some((team) => isTeam(team, id)));
  return [...added, ...teams];
}

export function getTeamName({ name, name_2 }: TeamEntry): string {
  return [name, name_2].filter(Boolean).join(' ');
}
