import type { NavigationTarget } from './navigation-target';

export interface LeaveAnswer {
  /** Truthy if the screen must stay open. */
  cancel?: unknown;
}

/** Asks a part of the screen whether it can close. It answers through the callback, now or later. */
export interface LeaveQuestion {
  /** The navigation that would close the screen. */
  params?: NavigationTarget;
  callback: (answer?: LeaveAnswer) => void;
}

/** A screen, or a part of one, that can refuse to close. */
export interface Leavable {
  onBeforeLeave(question: LeaveQuestion): void;
}

/** Asks one part after the other, so that only one question is open. Ends with the first refusal. */
export function askWhetherToLeave(parts: object[], { params, callback }: LeaveQuestion): void {
  const [part, ...others] = parts.filter(isLeavable);
  if (!part) {
    callback({});
    return;
  }
  let isAnswered = false;
  part.onBeforeLeave({
    params,
    callback: (answer) => {
      if (isAnswered) return;
      isAnswered = true;
      if (answer?.cancel) callback(answer);
      else askWhetherToLeave(others, { params, callback });
    },
  });
}

function isLeavable(part: object): part is Leavable {
  return 'onBeforeLeave' in part && typeof part.onBeforeLeave === 'function';
}
