export interface LeaveAnswer {
  /** Truthy if the screen must stay open. */
  cancel?: unknown;
}

/** Asks a part of the screen whether it can close. It answers through the callback, now or later. */
export interface LeaveQuestion {
  /** The navigation that would close the screen. */
  params?: unknown;
  callback: (answer?: LeaveAnswer) => void;
}

/** A screen, or a part of one, that can refuse to close. */
export interface Leavable {
  onBeforeLeave(question: LeaveQuestion): void;
}

/** Asks all parts at once. Calls back after the first refusal, or once all have agreed. */
export function askWhetherToLeave(parts: object[], { params, callback }: LeaveQuestion): void {
  const asked = parts.filter(isLeavable);
  const open = new Set(asked);
  if (!open.size) callback({});
  for (const part of asked) {
    part.onBeforeLeave({
      params,
      callback: (answer) => {
        // Ignore a second answer, and any answer after a refusal.
        if (!open.delete(part)) return;
        if (answer?.cancel) open.clear();
        if (!open.size) callback({ cancel: answer?.cancel });
      },
    });
  }
}

function isLeavable(part: object): part is Leavable {
  return 'onBeforeLeave' in part && typeof part.onBeforeLeave === 'function';
}
