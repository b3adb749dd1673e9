import type { CalendarActivity, DateFields, Period } from './calendar-activity';

export interface LoadedActivities {
  moduleRecords: Record<string, CalendarActivity[]>;
  /** Modules that couldn't be loaded because of an error. */
  missingModules?: string[];
}

/** What the calendar needs from a server. */
export interface CalendarBackEnd {
  /** Loads the available calendars or modules from the server. */
  loadConfiguration(): Promise<void>;
  /** Applies the user's settings on this device. */
  applyConfiguration(): void;
  /** The modules that the calendar can show if the user has access to them. */
  getCandidateModules(): string[];
  /** Whether the user wants to see their own activities of a module. */
  showsOwn(module: string): boolean;
  loadActivities(period: Period, modules: string[], query: string): Promise<LoadedActivities>;
  getDateFieldsNames(module: string): DateFields | undefined;
}
