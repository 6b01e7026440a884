// The search through everything, over 50,000 records: from the end of the pause in typing to the painted hits.
import { startApp } from '../e2e/harness/app';
import { median, reportLimit } from './harness/report';
import { records } from './harness/ten-years';
import { blockedBy, trace } from './harness/trace';

const ROUNDS = 9;
/** The pause itself: the shortest time in which the records can be read ahead. */
const PAUSE_MS = 300;

const SENTENCES = [
  '今天和小林去爬山，风很大。',
  '读完了一章，做了笔记。',
  '下雨，在家煮姜茶。',
  '加班到很晚，走回来的。',
];
/**
 * Squares leave 0 or 1 when divided by 4, so a long text alternates between two neighbouring
 * sentences: index 0 gives the first, the second, the first and so on. A text of one part holds
 * only the sentence of its index.
 */
const text = (index: number, count: number): string =>
  Array.from({ length: count }, (_, part) => SENTENCES[(index + part * part) % SENTENCES.length]).join('') +
  // One record in a thousand holds it.
  (index % 1000 === 999 ? '路上捡到一枚旧硬币，Lucky！' : '');

const data = {
  diaries: records(14_000, 8, (timestamp, date, index) => ({
    id: `diary_${timestamp}_1`,
    date,
    content: text(index, 20),
    timestamp,
  })),
  tasks: records(10_000, 8, (createdAt, dueDate, index) => ({
    id: `task_${createdAt}_1`,
    text: text(index, 1),
    completed: index % 3 > 0,
    completedAt: null,
    dueDate,
    period: 'daily',
    time: null,
    createdAt,
    priority: null,
    repeat: null,
  })),
  stickynotes: records(8000, 8, (createdAt, _date, index) => ({
    id: `sticky_${createdAt}_a`,
    title: '',
    content: text(index, 8),
    color: 'yellow',
    folderId: null,
    createdAt,
    updatedAt: createdAt,
  })),
  transactions: records(16_000, 5, (timestamp, date, index) => ({
    id: `txn_${timestamp}_1`,
    type: 'expense' as const,
    category: '餐饮',
    amount: 12,
    date,
    note: text(index, 1),
    timestamp,
  })),
  trash: records(2000, 1, (deletedAt, label, index) => ({
    id: `trash_${deletedAt}_aaaaaa`,
    type: 'stickynote' as const,
    label: label + text(index, 1),
    deletedAt,
    item: { id: `sticky_${index}`, title: '', content: '', color: '', folderId: null, createdAt: 1, updatedAt: 1 },
  })),
};

const { page, remove } = await startApp({ data, freeze: false });
// Leaves time for the work after the start, so that it doesn't fall into the first search.
await page.waitForTimeout(3000);

const open = (): Promise<void> => page.evaluate(() => window.openSearch?.());
/** Enter ends the pause at once. Gives the page's processor time until the hits are painted. */
async function search(words: string): Promise<number> {
  // Runs inside the page, so it can use nothing from this file but its argument.
  const find = (query: string): Promise<void> => {
    const box = document.querySelector('#search-modal-input')!;
    box.textContent = query;
    box.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
    // The callback comes just before the frame is painted, and the timer set in it fires after
    // that, so the trace includes the painting.
    return new Promise((done) => requestAnimationFrame(() => setTimeout(done)));
  };
  const events = await trace(page, () => page.evaluate(find, words));
  return blockedBy(events).reduce((sum, { ms }) => sum + ms, 0);
}

await open();
// Waits as long as a typing user's pause would last, since Enter skips it.
await page.waitForTimeout(PAUSE_MS);
// Measured once, without a median: no later search is the first.
reportLimit({ name: '第一次搜索', value: await search('旧硬币'), unit: 'ms', goal: 50 });

// A common word, a rare one cut off in the middle, one that differs from the records in its
// capital letter, and one that occurs nowhere.
for (const words of ['爬山', '一枚旧硬', 'lucky', '哪里都没有']) {
  const times: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    // Closes the search left open by the one before, so that each round begins with a newly opened
    // one.
    await page.keyboard.press('Escape');
    await open();
    await page.waitForTimeout(PAUSE_MS);
    times.push(await search(words));
  }
  reportLimit({ name: `搜索「${words}」`, value: median(times), unit: 'ms', goal: 50 });
}
await remove();
