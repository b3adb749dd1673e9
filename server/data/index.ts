import type { SampleData, SampleOptions } from '../module-definition.ts';
import { addDashboards } from './dashboards.ts';
import { addAccounts } from './records/accounts.ts';
import { addAppointments } from './records/appointments.ts';
import { addCalendars, addRushDays } from './records/calendars.ts';
import { addCases } from './records/cases.ts';
import { addComments } from './records/comments.ts';
import { addContacts } from './records/contacts.ts';
import { addDeals } from './records/deals.ts';
import { addEmails, addPlans } from './records/emails.ts';
import { addPortraits } from './records/files.ts';
import { addHebrewNames } from './records/hebrew-names.ts';
import { addLeads } from './records/leads.ts';
import { addMerges } from './records/merges.ts';
import { addNotes } from './records/notes.ts';
import { addEnvelopes, addPosts } from './records/posts.ts';
import { addProcesses, addPurchases } from './records/processes.ts';
import { addQuotes } from './records/quotes.ts';
import { addRichTexts, varyAddresses } from './records/rich-texts.ts';
import { addShowcase } from './records/showcase.ts';
import { addTasks } from './records/tasks.ts';
import { addTeams } from './records/teams.ts';
import { World } from './records/world.ts';

export { currencies } from './currencies.ts';
export { appStrings } from './labels/index.ts';
export { lists } from './lists.ts';
export { type FieldAccess, type ModuleAccess, type SampleUser, users } from './users.ts';

const usualSize = { accounts: 240, contacts: 600, opportunities: 360 };
const largeSize = { accounts: 1500, contacts: 10_000, opportunities: 5000 };

/**
 * Creates the initial records of the server: the customers of a company that fits out shops, bakeries and vans all over
 * Europe. The same options always give the same data. Only the dates depend on `now`, and with them what has already
 * happened.
 */
export function createSampleData({ large = false, now = new Date() }: SampleOptions = {}): SampleData {
  const size = large ? largeSize : usualSize;
  const world = new World(now);
  addTeams(world);
  const companies = addAccounts(world, size.accounts);
  const people = addContacts(world, companies, size.contacts);
  addPortraits(world, people);
  const deals = addDeals(world, companies, size.opportunities);
  addLeads(world, people, 180);
  addCases(world, companies, 220);
  addAppointments(world, deals);
  addTasks(world, deals, 300);
  addNotes(world, companies, 240);
  addComments(world, deals, 40);
  addMerges(world, companies);
  addSavedFilter(world);
  addCalendars(world);
  addRushDays(world);
  addEmails(world, people);
  addQuotes(world, companies, deals);
  addPurchases(world, companies);
  addProcesses(world, deals, people);
  addDashboards(world);
  addRichTexts(world);
  varyAddresses(world);
  addEnvelopes(world, companies);
  addPosts(world, companies);
  addShowcase(world, companies);
  addPlans(world, people);
  addHebrewNames(world);
  return world.data;
}

/** A filter that Sally has saved for her accounts. */
function addSavedFilter(world: World): void {
  const conditions = [
    { account_type: { $in: ['Customer'] } },
    { billing_address_city: { $starts: 'Lisbon' } },
  ];
  world.add(
    'Filters',
    { owner: 'user-sally', age: 50 },
    {
      name: 'Customers in Lisbon',
      module_name: 'Accounts',
      filter_definition: conditions,
      filter_template: conditions,
    },
  );
}
