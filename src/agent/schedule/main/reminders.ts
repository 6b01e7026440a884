import type { MainPage } from './main-page';
import type { Notify } from './unwatched-run';

/** What is due at once is told at once: in a row of notices, each would take the place of the one before. */
export function reminders(page: Pick<MainPage, 'send'>): Notify {
  let due: { title: string; body: string }[] = [];
  const tell = (): void => {
    const [first, ...others] = due;
    const lines = due.map(({ title, body }) => [title, body].filter(Boolean).join('：'));
    due = [];
    const notice = others.length === 0 ? first! : { title: `有 ${lines.length} 件事要告诉你`, body: lines.join('\n') };
    page.send('agent-progress', { type: 'notify', ...notice, stays: true });
  };
  return (title, body = '') => {
    if (due.push({ title, body }) === 1) setImmediate(tell);
  };
}
