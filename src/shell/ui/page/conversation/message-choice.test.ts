// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { el } from '../../../../base/dom/page/elements';
import { MessageChoice } from './message-choice';

test('chosen messages are in the order of the conversation, whichever was the first', () => {
  const messages = ['a', 'b', 'c'].map((id) => el('div', { class: 'ai-message', 'data-id': id }));
  const choice = new MessageChoice(el('div', {}, ...messages), { bar: el('div'), onCount: () => {} });
  choice.begin('b');
  // With only b chosen, this chooses all three; had all been chosen already, it would clear them.
  choice.toggleAll();
  // Without an `all` option, the order comes from the ticks in the list.
  expect(choice.ids).toEqual(['a', 'b', 'c']);
});
