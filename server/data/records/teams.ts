import { users } from '../users.ts';
import type { World } from './world.ts';

const teams = [
  { id: '1', name: 'Global', description: 'Everybody' },
  { id: 'team-sales', name: 'Sales', description: 'Who sells' },
  { id: 'team-service', name: 'Service', description: 'Who helps customers' },
];

/** Adds the teams: one for everybody and one for each department. */
export function addTeams(world: World): void {
  for (const team of teams) world.add('Teams', { owner: 'user-max', age: 1500 }, team);
  for (const { id, department } of users) {
    for (const team of teams) {
      if (team.name === 'Global' || team.name === department) world.link('team_members', team.id, id);
    }
  }
}
