export interface LeaveAnswer {
  /** The screen stays. */
  cancel?: unknown;
}

/** Asks whether a screen can be left. The answer comes through the callback, now or later. */
export interface LeaveQuestion {
  /** The navigation that would leave the screen. */
  params?: unknown;
  callback: (answer?: LeaveAnswer) => void;
}

/** A screen, or a part of one, that has a say in whether it is left. */
export interface Leavable {
  onBeforeLeave(question: LeaveQuestion): void;
}

/** Asks all of them at once. The first refusal answers for all; without one the answer comes with the last. */
export function askWhetherToLeave(parts: object[], { params, callback }: LeaveQuestion): void {
  const asked = parts.filter(isLeavable);
  const open = new Set(asked);
  if (!open.size) callback({});
  for (const part of asked) {
    part.onBeforeLeave({
      params,
      callback: (answer) => {
        // Whoever answers twice, or after a refusal, is not heard.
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
