import type { CalendarActivity, DateFields, Period } from './calendar-activity';

export interface LoadedActivities {
  moduleRecords: Record<string, CalendarActivity[]>;
  /** Modules of which the server has sent nothing because something went wrong. */
  missingModules?: string[];
}

/** What the calendar needs to know of a server. */
export interface CalendarBackEnd {
  /** Learns from the server what there is to show. */
  loadConfiguration(): Promise<void>;
  /** Takes what the user has chosen on this device. */
  applyConfiguration(): void;
  /** The modules that the calendar could show, if the user may see them. */
  getCandidateModules(): string[];
  loadActivities(period: Period, modules: string[], query: string): Promise<LoadedActivities>;
  getDateFieldsNames(module: string): DateFields | undefined;
}
