import type { LoginConfig } from '../login-config';

/** When to ask: after this many days and more than this many sessions. */
export interface RatingRule {
  days: number;
  sessions: number;
}

/** The user's progress with the current rule. */
export type RatingProgress = Pick<Partial<LoginConfig>, 'kAttemptIndex' | 'kStartDate' | 'kSessionCount'>;

const DAY = 86_400_000;

/** Returns whether the user has used the app long and often enough to be asked. */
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

/** Returns whether the address belongs to the phone's own app store. Users are only sent there. */
export function isStoreAddress(address: string, isIos: boolean): boolean {
  return STORE_ADDRESSES[isIos ? 'ios' : 'android'].test(address);
}
