import { membersOf } from '../../src/framework/utils/members.ts';
import { reports } from '../data/reports.ts';
import { may } from './access.ts';
import type { CrmUser } from './users.ts';

/** They calculate with the line items of deals. */
const SALES_FIGURES = ['forecast-pipeline', 'forecast-pareto', 'forecastdetails', 'bubblechart'];

/** The content of a dashboard without the dashlets that could only say that the user has no access. */
export function omitClosedDashlets(user: CrmUser, content: unknown): unknown {
  const omitClosed = (_name: string, value: unknown) =>
    Array.isArray(value) ? value.filter((part) => isOpen(user, part)) : value;
  return JSON.parse(JSON.stringify(content ?? {}), omitClosed);
}

function isOpen(user: CrmUser, part: unknown): boolean {
  const { type, module, saved_report_id } = membersOf(membersOf(part).view);
  const source = SALES_FIGURES.includes(String(type)) ? 'RevenueLineItems' : module;
  return may(user, 'list', String(reports.get(String(saved_report_id))?.module ?? source));
}
