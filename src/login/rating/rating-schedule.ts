import type { LoginConfig } from '../login-config';

/** When to ask: so many days and more than so many sessions after the count began. */
export interface RatingRule {
  days: number;
  sessions: number;
}

/** How far the present rule has got. */
export type RatingProgress = Pick<Partial<LoginConfig>, 'kAttemptIndex' | 'kStartDate' | 'kSessionCount'>;

const DAY = 86_400_000;

/** Whether the user has used the app long and often enough to be asked. */
export function isRatingDue(progress: RatingProgress, rules: RatingRule[], now: number): boolean {
  const { kAttemptIndex = 0, kStartDate, kSessionCount = 0 } = progress;
  const rule = rules[kAttemptIndex];
  if (!rule || kStartDate === undefined) return false;
  const days = Math.trunc((now - kStartDate) / DAY);
  return days >= rule.days && kSessionCount > rule.sessions;
}

export function beginRule(index: number, now: number): RatingProgress {
  return { kAttemptIndex: index, kStartDate: now, kSessionCount: 0 };
}

const STORE_ADDRESSES = {
  ios: /^itms-apps:\/\//i,
  android: /^(market:\/\/|https?:\/\/play\.google\.com\/store\/apps\/details\?id=)/i,
};

/** Only the page of an app in the phone's own store is offered to users. */
export function isStoreAddress(address: string, isIos: boolean): boolean {
  return STORE_ADDRESSES[isIos ? 'ios' : 'android'].test(address);
}
