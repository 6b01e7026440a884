import type { SessionId } from '../../../../shell/store/shared/records';
import { clearSent, composer, giveContentBack } from '../composer/input-box';
import { conversation } from '../conversations/conversation';
import type { Interrupted } from './interrupted';

/** The stopped task whose prompt was put back into the box, as long as it stands there, maybe with more behind it. */
let returned: Interrupted | null = null;
/** Where that task belongs: in another conversation its prompt is a text like any other. */
let home: SessionId;

export function followReturnedPrompt(): void {
  composer.box.addEventListener('input', () => {
    if (!composer.text.startsWith(returned?.typed.trim() ?? '')) returned = null;
  });
}

/** Nobody has changed it. */
export const isReturnedPrompt = (): boolean => composer.text === taskOfReturned(composer.text)?.typed.trim();

/** With its pictures and quotes. Never over something that the user has typed: false then. */
export function returnPrompt(task: Interrupted): boolean {
  if (composer.text && !isReturnedPrompt()) return false;
  takeOut();
  const { typed, pictures = [], quotes = [] } = task;
  giveContentBack({ text: typed, pictures, quotes });
  returned = task;
  home = conversation.id;
  return true;
}

/** The task that a text from the box goes on with. */
export const taskOfReturned = (text: string): Interrupted | null =>
  returned && home === conversation.id && text.startsWith(returned.typed.trim()) ? returned : null;

/** The task goes on in another way: its prompt leaves the box. */
export function withdrawPrompt(taskId: string): void {
  if (returned?.id === taskId && isReturnedPrompt()) takeOut();
  forgetPrompt(taskId);
}

/** What was put back and nobody has changed. */
function takeOut(): void {
  if (!returned) return;
  const { typed, pictures = [], quotes = [] } = returned;
  clearSent({ text: typed.trim(), pictures, quotes });
}

/** Nobody goes on with the task any more: its prompt is a text like any other. */
export function forgetPrompt(taskId: string): void {
  if (returned?.id === taskId) returned = null;
}
