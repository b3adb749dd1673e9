import type { ModuleDefinition } from '../module-definition.ts';
import { accounts } from './accounts.ts';
import { activityStream, streamComments } from './activity-stream.ts';
import { calendars } from './calendars.ts';
import { calls } from './calls.ts';
import { cases } from './cases.ts';
import { commentLog } from './comment-log.ts';
import { contacts } from './contacts.ts';
import { dashboards } from './dashboards.ts';
import { documentMerges, documentTemplates } from './document-merges.ts';
import { documents } from './documents.ts';
import { emailParticipants, emails, emailTemplates, userSignatures } from './emails.ts';
import { envelopes } from './envelopes.ts';
import { escalations } from './escalations.ts';
import { filters } from './filters.ts';
import { forecasts } from './forecasts.ts';
import { geocode } from './geocode.ts';
import { leads } from './leads.ts';
import { meetings } from './meetings.ts';
import { embeddedFiles, mobileDevices } from './mobile-devices.ts';
import { notes } from './notes.ts';
import { opportunities } from './opportunities.ts';
import { pdfManager } from './pdf-manager.ts';
import { processInbox } from './process-inbox.ts';
import { purchasedLineItems, purchases } from './purchases.ts';
import {
  productBundleNotes,
  productBundles,
  products,
  productTemplates,
  quotes,
  taxRates,
} from './quotes.ts';
import { reports } from './reports.ts';
import { revenueLineItems } from './revenue-line-items.ts';
import { tags } from './tags.ts';
import { tasks } from './tasks.ts';
import { teams } from './teams.ts';
import { users } from './users.ts';

export { filterOperators } from './filter-operators.ts';
export { relationships } from './relationships.ts';

/** The modules of the sample server, in the order of the main menu. */
export const modules: ModuleDefinition[] = [
  accounts,
  contacts,
  opportunities,
  leads,
  meetings,
  calls,
  tasks,
  cases,
  notes,
  revenueLineItems,
  documents,
  documentMerges,
  documentTemplates,
  users,
  teams,
  tags,
  commentLog,
  filters,
  geocode,
  forecasts,
  pdfManager,
  calendars,
  emails,
  emailParticipants,
  emailTemplates,
  userSignatures,
  quotes,
  productBundles,
  products,
  productBundleNotes,
  productTemplates,
  taxRates,
  purchases,
  purchasedLineItems,
  escalations,
  processInbox,
  reports,
  dashboards,
  envelopes,
  activityStream,
  streamComments,
  mobileDevices,
  embeddedFiles,
];
