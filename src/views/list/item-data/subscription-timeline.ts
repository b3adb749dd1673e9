import { app } from '../../../framework/app';
import type { TarvoBean } from '../../../framework/records/tarvo-bean';

/** The period that covers all subscriptions of a list, and the current time, in milliseconds. */
export interface TimelineSpan {
  start: number;
  end: number;
  now: number;
}

/** After this share of its term, a subscription counts as expiring soon. */
const ENDING_SHARE = 0.9;

/** The sections of a subscription's bar in percent, and the remaining share of its term. */
export function prepareTimeline(record: TarvoBean, span: TimelineSpan) {
  const toPercent = (time: number) => Math.round((time * 100) / (span.end - span.start));
  const start = Date.parse(String(record.get('start_date'))) - span.start;
  const end = Date.parse(String(record.get('end_date'))) - span.start;
  const now = span.now - span.start;
  const widthBeginning = toPercent(start) || 0;
  const widthPassed = toPercent(now) - widthBeginning || 1;
  const widthRemaining = toPercent(end) - toPercent(now) || 1;
  return {
    widthBeginning,
    widthPassed,
    widthRemaining,
    widthEnding: Math.max(0, 100 - widthBeginning - widthPassed - widthRemaining),
    serviceTimeRemaining: app.date(Number(record.get('service_remaining_time_ms'))).fromNow(),
    isExpiringSoon: (now - start) / (end - start) >= ENDING_SHARE,
  };
}
