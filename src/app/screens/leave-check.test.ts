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

test('leaves a screen once all its parts agree', () => {
  expect(ask(0).heard).toEqual([undefined]);
  const { heard, reply } = ask(2);
  reply(1);
  reply(1);
  expect(heard).toEqual([]);
  reply(0, false);
  expect(heard).toEqual([false]);
});

test("stays after the first refusal, even if other parts haven't answered yet", () => {
  const { heard, reply } = ask(3);
  reply(1);
  reply(2, true);
  reply(0);
  expect(heard).toEqual([true]);
});
