import { isEmpty, partition } from 'lodash-es';
import { isOn } from '../is-on';

/** A team that may see a record. */
export interface TeamEntry {
  id?: unknown;
  name?: unknown;
  /** The second part of the name: a user's own team is called by first and last name. */
  name_2?: unknown;
  primary?: unknown;
  /** The record has the rights that the team gives. */
  selected?: unknown;
}

/** The teams of a record in their order. */
export function readTeams(value: unknown): TeamEntry[] {
  return Array.isArray(value) ? value.filter((team) => !isEmpty(team)) : [];
}

/** The same teams, the primary one first. */
export function sortTeams(teams: TeamEntry[]): TeamEntry[] {
  return partition(teams, ({ primary }) => isOn(primary)).flat();
}

/** Ids come as texts and as numbers. */
export function isTeam({ id }: TeamEntry, other: unknown): boolean {
  return String(id) === String(other);
}

/** Puts teams that the record doesn't have yet before the others. */
export function addTeams(teams: TeamEntry[], chosen: TeamEntry[]): TeamEntry[] {
  const added = chosen.filter(({ id }) => !teams.some((team) => isTeam(team, id)));
  return [...added, ...teams];
}

export function getTeamName({ name, name_2 }: TeamEntry): string {
  return [name, name_2].filter(Boolean).join(' ');
}
