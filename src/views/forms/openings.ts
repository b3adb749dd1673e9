import { continueComment, type OpenedComment } from '../../fields/commentlog/commentlog-field';
import { app } from '../../framework/app';
import { continueForm, type OpenedForm } from '../actions/dynamic-forms';
import { type OpenedSeries, openSeries } from '../actions/edit-series';
import type { CalendarSettingsData } from '../calendar/settings/calendar-settings-view';
import type { Opening } from '../drafts/drafts';
import { type EditedFilter, type ListSettingsData, openListSettings } from '../filters/filter-screens';
import type { SavedFilter } from '../filters/saved-filter';
import type { PlacedPin } from '../maps/pins';
import type { OpenedPost } from '../posts/write-post';

declare module '../drafts/drafts' {
  /**
   * One member says what the user is doing. Without any, the screen is the form of a new record. Phones have this from earlier
   * versions of the app, so the members keep their names.
   */
  interface Opening extends OpenedForm {
    series?: OpenedSeries;
    /** The id of a lead that is being converted. The screen is the conversion itself, or the form for one of its new records. */
    conversion?: string;
    post?: OpenedPost;
    comment?: OpenedComment;
    filter?: Partial<SavedFilter>;
    /** The list for which the user was editing the filter. */
    listName?: string;
    /** What the user had entered in the filter's editor. */
    edited?: EditedFilter;
    listSettings?: ListSettingsData & { view?: string };
    calendarSettings?: CalendarSettingsData;
    pin?: PlacedPin;
  }
}

/** Opens a screen again that the app has closed. Each area knows how its own screens return. */
export async function openStored(opening: Opening): Promise<unknown> {
  const { module, series, conversion, post, comment, filter, listSettings, calendarSettings, pin } = opening;
  if (series) return openSeries(series, opening);
  if (conversion) return (await app.areas.load('leadConversion')).continueConversion(conversion, opening);
  if (post) return (await app.areas.load('posts')).continuePost(post);
  if (comment) return continueComment(module, comment);
  if (filter) return (await app.areas.load('filterEditors')).continueFilter(opening);
  if (listSettings) return openListSettings(module, listSettings.view, listSettings.arranged);
  if (calendarSettings) return (await app.areas.load('calendar')).continueSettings(calendarSettings);
  if (pin) return (await app.areas.load('maps')).continuePin(pin);
  const { reportColumns, reportConditions } = opening;
  if (reportColumns || reportConditions) return (await app.areas.load('dashlets')).continueReport(opening);
  return continueForm(opening);
}
