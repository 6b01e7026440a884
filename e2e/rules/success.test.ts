/*
 * Uses the forms while the disk refuses a file and checks three things: what the user is told,
 * that nothing owned has changed, and that the typed text is still in its fields. Each pair of
 * form and file goes through useInVain, which starts from a reloaded page, notes what is owned,
 * acts while the file is refused and returns what it found as an Outcome. The pairs are divided
 * among several applications that run side by side. Results and expectations are collected under
 * the same names and compared once, when all parts are done.
 */
import { tmpdir } from 'node:os';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { EXPORT_KEY_WHITELIST, type LoadedKey } from '../../src/shell/store/shared/keys';
import { startModelServer } from '../../testing/servers/chat-model';
import { type App, startApp } from '../harness/app';
import { FORMS, type Form } from '../harness/forms';

const now = new Date(2026, 2, 5, 9);
/**
 * Gives the forms something to change, delete or restore. Of the two nodes, the first stands at x
 * 48 and is connected to the second at 348. The job's next run, at twice the present time, is
 * decades away, so running the clock forward by a second does not set it off.
 */
const data = {
  sfxHintShown: true,
  // Without a conversation, the Agent's page makes its first one.
  agentSessions: Object.fromEntries(
    ['session_1', 'session_2'].map((id) => {
      const times = { createdAt: now.toISOString(), lastActiveAt: now.toISOString() };
      return [id, { id, name: id, ...times, messageCount: 0, permissions: { write: false, exec: false } }];
    }),
  ),
  agentConfig: { maxTurns: 30 },
  agentCurrentSession: 'session_1',
  agentCurrentWorkspace: tmpdir(),
  agentChatHistory_session_1: ['user', 'assistant'].map((role, n) => ({
    type: 'message',
    role,
    content: '算总价',
    timestamp: n + 1,
  })),
  weatherSource: 'qweather',
  qweatherApiHost: 'b.example',
  qweatherApiKey: 'x',
  aiChatHistory: [{ id: 'msg_1', role: 'user', content: '早上好', ts: now.getTime() }],
  aiChatHistoryArchive: [{ id: 'msg_0', role: 'user', content: '你是谁', ts: 1 }],
  customCategories: [{ type: 'expense', name: '养花' }],
  cronJobs: [
    {
      id: 'cj_1',
      name: '早报',
      type: 'every',
      spec: '60',
      enabled: true,
      executor: 'notify',
      payload: { title: '早报' },
      createdAt: 1,
      lastRunAt: null,
      nextRunAt: now.getTime() * 2,
      runningSince: null,
    },
  ],
  lifeDesignSession: {
    id: 'ld_1',
    createdAt: 1,
    updatedAt: 1,
    stage: 'design',
    blueprint: null,
    messages: [{ id: 'ldm_1', role: 'user', content: '开始吧', ts: 1 }],
  },
  workModeProjects: [
    {
      id: 'wmproj_1',
      name: '新书',
      viewport: { x: 0, y: 0, zoom: 1 },
      createdAt: 1,
      updatedAt: 1,
      nodes: ['开头', '结尾'].map((title, n) => ({
        id: `wmnode_${n}`,
        type: 'text',
        title,
        content: '',
        x: 48 + 300 * n,
        y: 200,
        width: 220,
        height: 120,
        collapsed: false,
        connections: n ? [] : [{ nodeId: 'wmnode_1' }],
        createdAt: 1,
      })),
    },
  ],
  diaries: [{ id: 'diary_1', date: '2026-03-04', content: '昨天', timestamp: 1 }],
  tasks: [
    { id: 'task_1', text: '交房租', period: 'daily', completed: false, createdAt: 1 },
    { id: 'task_2', text: '买菜', period: 'daily', completed: true, createdAt: 0 },
  ],
  mediaCollection: [
    { id: 'media-1', title: '三体', type: 'book', status: 'want', star: 0, createdAt: 1, updatedAt: 1 },
  ],
  bodyStats: { heightCm: 170, records: [{ id: 'bs-1', date: '2026-03-04', weight: 60, note: '' }] },
  transactions: [
    { id: 'txn_1', type: 'expense', category: '餐饮', amount: 9, date: '2026-03-04', note: '', timestamp: 1 },
  ],
  studyGoals: [{ id: 'goal_1', title: '跑步', total: 10, completed: 2, unit: '公里', category: '运动', createdAt: 1 }],
  knowledgeCards: [{ id: 'kcard_1', title: '番茄', points: ['专注'], createdAt: 1 }],
  trash: [
    {
      id: 'trash_1',
      type: 'task',
      item: { id: 'task_3', text: '洗车', createdAt: 1 },
      label: '洗车',
      deletedAt: now.getTime(),
    },
  ],
  dailyReflections: [
    {
      id: 'r',
      date: '2026-03-04',
      qaList: [],
      createdAt: 1,
      updatedAt: 1,
      reflectionList: [{ type: 'good', text: '早睡了' }],
    },
  ],
  // Without any growth, opening its page would make some of the records above.
  lifeSimStats: { strength: { level: 1, exp: 1 } },
  challengeInstances: [
    {
      id: 'c-1',
      definitionId: 'self-drive-50',
      status: 'active',
      startDate: '2026-03-01',
      completedAt: null,
      version: 1,
    },
  ],
  stickynotes: [
    {
      id: 'sticky_1',
      title: '电影',
      content: '',
      color: 'yellow',
      folderId: null,
      archived: false,
      createdAt: 1,
      updatedAt: 1,
    },
  ],
};

/** Gives all that is said to the user from now on. */
async function watchNotices(page: Page): Promise<() => Promise<string[]>> {
  // The list lives in the page's window and is lost on a reload, so this has to be called after
  // the page has loaded and before the first press. Notices are noted as they are added, which
  // keeps those that vanish quickly. The separate flag for errors remains set even after the list
  // has been emptied.
  await page.evaluate(() => {
    const notices: string[] = [];
    Object.assign(window, { notices, hasFailed: false });
    new MutationObserver((changes) => {
      for (const { addedNodes } of changes)
        for (const node of addedNodes)
          if (node instanceof Element && node.matches('.toast')) {
            notices.push(node.textContent!);
            if (node.matches('.error')) Object.assign(window, { hasFailed: true });
          }
    }).observe(document.body, { childList: true, subtree: true });
  });
  // Taking the entries out means that a second call gives only what was said since the first.
  return () => page.evaluate(() => (window as never as { notices: string[] }).notices.splice(0));
}

/** Whatever becomes of the disk, what is being typed is a draft, and models cost what they cost. */
const PASSING: string[] = ['aiInputDraft', 'agentInputDraft', 'unsavedNotes', 'chatCostStats', 'agentCostStats'];

/** All that the user owns and has earned, by key. */
const possessions = (page: Page): Promise<Record<string, string>> =>
  page.evaluate(
    (keys) => {
      // Of the pet's state only the coins count; a change in its other fields is not taken for a
      // gain or a loss.
      const { coins } = window.Store!.load('petState', {} as never);
      const values = keys.map((key) => [key, key === 'petState' ? coins : window.Store!.load(key as LoadedKey)]);
      // As JSON text, nested values can be compared with a plain !==.
      return Object.fromEntries(values.map(([key, value]) => [key, JSON.stringify(value)]));
    },
    EXPORT_KEY_WHITELIST.filter((key) => !PASSING.includes(key)),
  );

const textIn = (page: Page, field: string): Promise<string> =>
  page.$eval(field, (element) => ('value' in element ? String(element.value) : element.textContent!.trim()));

/**
 * Serves both for what happened and for what is wanted, so the two can be compared as a whole.
 */
interface Outcome {
  said: string[];
  /** Keys of what the user owns now that was not so before, or no longer. */
  changed: string[];
  typed: Record<string, string>;
}

/**
 * A capital letter at the start means a key, such as Enter, so a selector must not begin with one.
 * 'menu #x' is a right click on #x, the five characters in front being cut off. The rest are
 * selectors for a plain click.
 */
async function press(page: Page, button: string): Promise<void> {
  if (/^[A-Z]/.test(button)) await page.keyboard.press(button);
  else if (button.startsWith('menu ')) await page.click(button.slice(5), { button: 'right' });
  else await page.click(button);
}

async function useInVain(app: App, form: Form, file: string): Promise<Outcome> {
  const { page } = app;
  const { at, open = [], typed = {} } = form;
  // Without what the last form has left behind.
  await app.reload();
  await app.go(...at);
  // The recycle bin comes later than all else, and the start then repairs what is in two places.
  await app.heard();
  // Taken only after the start has settled; otherwise its own repairs would count as changes made
  // by the form.
  const before = await possessions(page);
  const notices = await watchNotices(page);
  const outcome: Outcome = { said: [], changed: [], typed: {} };
  // The reading at the end is done in here too, so the outcome is what the user has while the disk
  // still refuses.
  await app.without(file, async () => {
    for (const button of open) await page.click(button);
    for (const [field, text] of Object.entries(typed)) await page.fill(field, text);
    for (const button of form.press) await press(page, button);
    // On a busy machine a notice may be gone before anybody looks for it.
    await page.waitForFunction(
      () =>
        'hasFailed' in window &&
        (window.hasFailed || document.getElementById('confirm-message')?.textContent.includes('失败')),
    );
    // The page's timers are under the test's control, so a second is run through by hand. Praise
    // or a reward that was merely delayed comes out now and is counted.
    await page.clock.runFor(1000);
    // The notice may be about what `open` did: the disk's answer to the last press is still on its way then.
    for (const [field, text] of Object.entries(typed))
      await expect
        .poll(() => textIn(page, field))
        .toBe(text)
        .catch(() => {});
    // Keeps what stands before the first full-width colon, so the details behind it need not
    // match.
    outcome.said = (await notices()).map((notice) => notice.split('：')[0]!);
    const after = await possessions(page);
    outcome.changed = Object.keys(after).filter((key) => after[key] !== before[key]);
    // The fields are read once more because a poll that ran out was passed over in silence. A
    // wrong text then appears in the outcome and not as an error that hides the rest.
    for (const field of Object.keys(typed)) outcome.typed[field] = await textIn(page, field);
  });
  return outcome;
}

/**
 * Forms are dealt out by their place in the list modulo this number: places 0, 5 and 10 go to part
 * 0, places 1, 6 and 11 to part 1.
 */
const PARTS = 5;
/** Some twenty forms for each part, each on a page that is loaded anew. */
const LIMIT_MS = 400_000;

test('what the disk did not take is no success: nothing is earned or praised, and what was typed is there again', {
  timeout: LIMIT_MS,
}, async () => {
  const outcomes: Record<string, unknown> = {};
  const wanted: Record<string, Outcome> = {};
  /** Each part has an application of its own. */
  async function usePart(part: number): Promise<void> {
    const server = await startModelServer({ text: ['嗯，接着说。'] });
    const aiConfig = { baseUrl: server.url, apiKey: 'k', model: 'm', permissions: [] };
    const app = await startApp({ fakeTimers: true, now, data: { ...data, aiConfig } as never });
    for (const form of FORMS.filter((_, place) => place % PARTS === part))
      for (const file of form.files) {
        const name = `${form.name} without ${file}`;
        // An error becomes the text of the outcome, so the remaining forms still run and the
        // comparison shows it under the name of its form.
        outcomes[name] = await useInVain(app, form, file).catch(String);
        // An empty says means that no notice may appear, and the failure must then be told in the
        // confirm dialog that useInVain also waits for. A missing one stands for the usual notice;
        // ?? alone would not tell the two apart from a custom text.
        wanted[name] = {
          said: form.says === '' ? [] : [form.says ?? '数据保存到磁盘失败'],
          changed: [],
          typed: form.typed ?? {},
        };
      }
  }
  // The parts write into the same two objects at once, which works because a form belongs to one
  // part and the names are made of form and file.
  await Promise.all(Array.from({ length: PARTS }, (_, part) => usePart(part)));
  expect(outcomes).toEqual(wanted);
});
