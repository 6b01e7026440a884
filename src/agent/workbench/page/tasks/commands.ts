import { skillTask } from '../workspace/skills';

type Run = (text: string) => unknown;

let run: Run = () => {};

/** Whoever answers "/cost" and its like says so at the page's start. */
export function answerCommands(answer: Run): void {
  run = answer;
}

/** What the page does itself, also while tasks run. */
export const runCommand: Run = (text) => run(text);

/** A skill of the same name goes before a command. */
export const isCommand = (text: string): boolean => text.startsWith('/') && !skillTask(text);
