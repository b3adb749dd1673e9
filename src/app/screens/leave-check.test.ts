import { expect, test } from 'vitest';
import { askWhetherToLeave, type LeaveQuestion } from './leave-check';

type Answer = LeaveQuestion['callback'];

function ask(count: number) {
  const answers: Answer[] = [];
  const heard: unknown[] = [];
  const parts = Array.from({ length: count }, () => ({
    onBeforeLeave: ({ callback }: LeaveQuestion) => answers.push(callback),
  }));
  askWhetherToLeave([...parts, {}], { callback: (answer) => heard.push(answer?.cancel) });
  const reply = (index: number, cancel?: boolean) =>
    answers[index]?.(cancel === undefined ? cancel : { cancel });
  return { heard, reply };
}

test('a screen is left when every part has let go', () => {
  expect(ask(0).heard).toEqual([undefined]);
  const { heard, reply } = ask(2);
  reply(1);
  reply(1);
  expect(heard).toEqual([]);
  reply(0, false);
  expect(heard).toEqual([false]);
});

test('the first refusal answers for all, also while others are still thinking', () => {
  const { heard, reply } = ask(3);
  reply(1);
  reply(2, true);
  reply(0);
  expect(heard).toEqual([true]);
});
