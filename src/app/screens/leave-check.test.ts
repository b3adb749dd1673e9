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
  return { answers, heard };
}

test('asks one part after the other, and leaves the screen once all agree', () => {
  expect(ask(0).heard).toEqual([undefined]);
  const { answers, heard } = ask(2);
  expect(answers).toHaveLength(1);
  answers[0]?.({ cancel: false });
  answers[0]?.();
  expect([answers.length, heard]).toEqual([2, []]);
  answers[1]?.();
  expect(heard).toEqual([undefined]);
});

test('stays after the first refusal, without asking the others', () => {
  const { answers, heard } = ask(2);
  answers[0]?.({ cancel: true });
  expect([answers.length, heard]).toEqual([1, [true]]);
});
