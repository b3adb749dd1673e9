import { continueComment, type OpenedComment } from '../../fields/commentlog/commentlog-field';
import { app } from '../../framework/app';
import { continueForm, type OpenedForm } from '../actions/dynamic-forms';
import { type OpenedSeries, openSeries } from '../actions/edit-series';
import type { Opening } from '../drafts/drafts';
import type { OpenedPost } from '../posts/write-post';

declare module '../drafts/drafts' {
  /**
   * One member says what the user is doing. Without any, the screen is the form of a new record. Phones keep this when
   * the app is updated, so the members keep their names.
   */
  interface Opening extends OpenedForm {
    series?: OpenedSeries;
    /** The id of a lead that is being converted. The screen is the conversion itself, or the form for one of its new records. */
    conversion?: string;
    post?: OpenedPost;
    comment?: OpenedComment;
  }
}

/** Opens a screen again that the app has closed. Each area knows how its own screens return. */
export async function openStored(opening: Opening): Promise<unknown> {
  const { module, series, conversion, post, comment } = opening;
  if (series) return openSeries(series, opening);
  if (conversion) return (await app.areas.load('leadConversion')).continueConversion(conversion, opening);
  if (post) return (await app.areas.load('posts')).continuePost(post);
  if (comment) return continueComment(module, comment);
  return continueForm(opening);
}
