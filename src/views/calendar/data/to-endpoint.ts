/*
 * Connects a function that returns a promise to the callbacks of a collection's request. The
 * handle is returned at once, while the data is still loading, and is passed on later with the
 * result.
 */
import type { HttpError } from '../../../framework/api/http-error';
import type { RequestHandle } from '../../../framework/api/record-requests';
import { app } from '../../../framework/app';
import type { Endpoint } from '../../../framework/records/sync-options';

interface Page {
  records: object[];
  next_offset: number;
}

/**
 * Lets a collection load its data from the calendar's provider. Canceling the collection's request also cancels the
 * provider's.
 */
export function toEndpoint(load: () => Promise<Page>): Endpoint {
  return (_method, _collection, _options, callbacks) => {
    const handle: RequestHandle & { aborted: boolean } = {
      uid: 0,
      aborted: false,
      abort() {
        handle.aborted = true;
        app.calendarDataProvider?.abortActiveRequests();
      },
    };
    // After success or error, complete is called in both cases, also for a canceled request once
    // its promise settles.
    load()
      .then(
        (page) => callbacks.success(page, handle),
        (error: HttpError) => callbacks.error(error),
      )
      .finally(() => callbacks.complete(handle));
    return handle;
  };
}
