// @vitest-environment jsdom
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { deferred } from '../../../../testing/deferred';
import { modules } from '../../../shell/modules/page/modules';

/**
 * Runs the AI draft flow against the real editor, Store and dialogs in jsdom; only the IPC bridge
 * and the model's fetch are replaced. A test sets what `request` answers, starts the draft,
 * changes the editor or answers a question meanwhile, then checks the text, the button and the
 * request. The page, the Store and `summaries` live on from test to test, so what one adds or
 * clears is there for the next.
 */
const request = vi.hoisted(() => vi.fn<typeof fetch>());
const summaries = new Map([['2025-06-03.md', '## 2025-06-03\n聊了论文']]);

vi.mock('../../../shell/bridge/page/bridge', () => ({
  bridge: {
    ipc: {
      // Calls from the modules end here: the path's trailing slash is one that `readDailySummary`
      // cuts off, and the files are built anew per call, so a changed map counts at once.
      on: () => {},
      invoke: async (channel: string) => {
        if (channel === 'get-userdata-path') return '/data/';
        const files = [...summaries].map(([filename, content]) => ({ filename, content, mtime: 0 }));
        return channel === 'memory-bundle' ? { ok: true, exists: true, files } : { ok: true };
      },
    },
  },
}));

vi.mock('../../../chat/models/page/model-fetch', () => ({ modelFetch: request }));
/**
 * Loaded only now that `summaries` exists: static imports would run before it, and an `invoke`
 * that reads the map would throw.
 */
const { askBackgroundModel, backgroundModel } = await import('../../../chat/models/page/background-model');
const { Store } = await import('../../../shell/store/page/store');
const { dismissAll } = await import('../../../shell/ui/page/outside');
const { handleAiDiaryDraft, refreshAiDraftBtn } = await import('./ai-draft');
const { editorDate, editorText, initDiaryEditor, openDiaryEditModal } = await import('./diary-editor');

const button = (): HTMLButtonElement => document.querySelector('#diary-ai-draft-btn')!;
const click = (id: string): void => document.getElementById(id)!.click();
const answer = (content: string): Response => Response.json({ choices: [{ message: { content } }] });

/** The model answers when the test says so. */
async function beginDraft(): Promise<{ drafting: Promise<void>; finish: (text: string) => void }> {
  const { promise, resolve: give } = deferred<Response>();
  request.mockReturnValue(promise);
  const drafting = handleAiDiaryDraft();
  // The day is read before the model is asked. Once the request is out, `writeDraft` has noted the
  // editor's place and text, so whatever a test does next counts as a change made meanwhile.
  await expect.poll(() => request).toHaveBeenCalled();
  // Wrapped in an object: returned bare, `drafting` would be awaited along with this function, and
  // nobody could call `finish`.
  return { drafting, finish: (text) => give(answer(text)) };
}

beforeAll(() => {
  for (const feature of ['life/memo', 'shell/ui']) {
    const markup = readFileSync(join(import.meta.dirname, '../../..', feature, 'page/page.html'), 'utf8');
    for (const { content } of new DOMParser().parseFromString(markup, 'text/html').querySelectorAll('template'))
      document.body.append(content);
  }
  Object.assign(modules, {
    backgroundModel,
    askBackgroundModel,
    DiaryDraft: {
      // No chat messages count here, so a draft can come only from the summary and the records.
      talkOf: () => '',
      stripDailyHeader: (text: string) => text.replace(/^##.*\n/, ''),
      buildDiaryPrompt: ({ summary }: { summary: string }) => [{ role: 'user', content: summary }],
      cleanDraftText: (text: string) => text.trim(),
    },
  });
  void Store.save('aiConfig', { baseUrl: 'https://model.test/anthropic/', apiKey: 'key', model: 'small' });
  // Each date the editor shows starts a new check of the button.
  initDiaryEditor((date) => void refreshAiDraftBtn(date));
});

/**
 * Gives each test a diary id of its own, so that a draft kept under an earlier id is not restored
 * for it.
 */
let opened = 0;

beforeEach(async () => {
  request.mockReset();
  openDiaryEditModal({ id: `diary_1_${opened++}`, date: '2025-06-03', content: '', timestamp: 1 });
  // Opening disables the button until the day has been read, and `handleAiDiaryDraft` returns at
  // once while it is disabled.
  await expect.poll(() => button().disabled).toBe(false);
});

test('the draft of a day with a summary takes the place of the empty text, once for a double click', async () => {
  request.mockResolvedValue(answer(' 今天写了论文。'));
  // The first call sets `busy` before it awaits anything, so the second returns without a request.
  await Promise.all([handleAiDiaryDraft(), handleAiDiaryDraft()]);
  expect(editorText()).toBe('今天写了论文。');
  expect(request).toHaveBeenCalledTimes(1);
  const [url, options] = request.mock.calls[0]!;
  expect(url).toBe('https://model.test/chat/completions');
  expect(JSON.parse(String(options!.body))).toMatchObject({ model: 'small', messages: [{ content: '聊了论文' }] });
});

test('a day chosen while the model writes keeps its text, unless the user says otherwise', async () => {
  const { drafting, finish } = await beginDraft();
  expect(button().textContent).toBe('生成中…');
  // Place and text now both differ from those noted, and 儿童节 is not blank, so `mayReplace` asks
  // before it overwrites.
  openDiaryEditModal({ id: 'diary_2_2', date: '2025-06-01', content: '儿童节', timestamp: 2 });
  finish('三号的草稿');
  await expect.poll(() => document.querySelector('#confirm-modal.show')).not.toBeNull();
  click('confirm-cancel');
  await drafting;
  expect(editorText()).toBe('儿童节');
  // The button tells about the day that is shown now.
  await expect.poll(() => button().title).toBe('这一天没有对话，也没有别的记录');
});

test.each(['2025-06-03', '2025-06-02'])(
  'a draft for %s that comes after the editor was closed is offered',
  async (date) => {
    summaries.set(`${date}.md`, '聊了论文');
    // A new diary starts on today; `reopenEditor` therefore has to go back to the chosen day after
    // opening.
    openDiaryEditModal(null);
    const day = document.querySelector<HTMLInputElement>('#diary-date')!;
    day.value = date;
    day.dispatchEvent(new Event('change'));
    await expect.poll(() => button().disabled).toBe(false);
    const { drafting, finish } = await beginDraft();
    click('diary-cancel-btn');
    await expect.poll(() => document.querySelector('#diary-edit-modal.show')).toBeNull();
    finish('今天写了论文。');
    await expect.poll(() => document.querySelector('#confirm-modal.show')).not.toBeNull();
    // One yes is enough: the reopened editor has the same place, date and empty text as before, so
    // no second question follows.
    click('confirm-ok');
    await drafting;
    expect([editorText(), editorDate()]).toEqual(['今天写了论文。', date]);
    expect(document.querySelector('#diary-edit-modal.show')).not.toBeNull();
  },
);

test('who goes on to another page without an answer keeps the draft', async () => {
  const { drafting, finish } = await beginDraft();
  // Set without an input event: the text differs from the noted one, but no autosave is started.
  document.getElementById('diary-text')!.textContent = '自己写的';
  finish('今天写了论文。');
  const question = (): string | null | undefined => document.querySelector('#confirm-modal.show')?.textContent;
  await expect.poll(() => question()).toContain('编辑区的内容已经变了');
  // The question ends without a yes and the editor is closed, so `mayReplace` calls itself and now
  // offers to show the draft.
  dismissAll();
  await expect.poll(() => question()).toContain('现在看看吗');
  click('confirm-cancel');
  await drafting;
});

test('an error of the service leaves the text and is told', async () => {
  request.mockResolvedValue(new Response('', { status: 429 }));
  // Resolves despite the 429: `writeDraft` turns the error into a toast, and the `finally` puts
  // the button's label back.
  await handleAiDiaryDraft();
  expect(document.body.textContent).toContain('生成失败：模型服务返回 429');
  expect(button().textContent).toBe('让Lorwen帮我写');
});

test('a day without a talk is written from what its records tell', async () => {
  summaries.clear();
  const done = { id: 'task_1', text: '交论文', completed: true, period: 'daily', dueDate: '2025-06-03' } as const;
  // Months count from 0, so 5 is June: 18:00 local time on the day of the diary.
  const at = new Date(2025, 5, 3, 18).getTime();
  await Store.save('tasks', [{ ...done, time: null, createdAt: at, completedAt: at, priority: null, repeat: null }]);
  request.mockResolvedValue(answer('今天把论文交了。'));
  // The check made on opening still saw the summary; this one finds the finished task alone.
  await refreshAiDraftBtn('2025-06-03');
  expect(button().disabled).toBe(false);
  await handleAiDiaryDraft();
  expect(String(request.mock.calls[0]![1]!.body)).toContain('交论文');
});
