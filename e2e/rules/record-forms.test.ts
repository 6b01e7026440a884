/*
 * Works the record forms of one running application and checks that typed text survives what can
 * go wrong around it: a change or deletion made elsewhere, a refused save, leaving the form, a
 * reload. The harness tables give the way to a form, its selectors and the access to its record. A
 * case usually opens a form, types, changes the main process's store through put or sync, saves,
 * and reads that store again. All cases share one application and one page, so the form suite
 * restores drafts and record before a case and clears dialogs and notices after it.
 */
import { isDeepStrictEqual } from 'node:util';
import type { Page } from 'playwright-core';
import { afterEach, beforeAll, beforeEach, describe, expect, test } from 'vitest';
import type { JsonRecord } from '../../src/base/data/shared/objects';
import { type App, startApp } from '../harness/app';
import { NEW_FORMS, type NewForm, OTHER_FIELDS, RECORD_FORMS, type RecordForm } from '../harness/record-forms';

const now = new Date(2026, 2, 5, 9);

/**
 * The form suite puts the value under a record's key back before a case, so a new entry in the
 * table of record forms needs its key here too. The job's next run is at twice the present time,
 * which lies in 2082, so it does not fall due during the tests.
 */
const data = {
  sfxHintShown: true,
  transactions: [
    { id: 'txn_1', type: 'expense', category: '餐饮', amount: 35, date: '2026-03-04', note: '牛肉面', timestamp: 1 },
  ],
  stickynotes: [
    {
      id: 'sticky_1',
      title: '电影',
      content: '花样年华',
      color: 'yellow',
      folderId: null,
      archived: false,
      createdAt: 1,
      updatedAt: 1,
    },
  ],
  diaries: [{ id: 'diary_1', date: '2026-03-04', content: '昨天', timestamp: 1 }],
  tasks: [{ id: 'task_1', text: '交房租', period: 'daily', completed: false, createdAt: 1 }],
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
  lifeSimStats: { strength: { level: 1, exp: 1 } },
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
  aiModelPresets: [
    {
      id: 'preset_1',
      name: '自定义 · m',
      provider: 'custom',
      baseUrl: 'https://a.example/v1',
      apiKey: 'sk-1',
      model: 'm',
      createdAt: now.toISOString(),
      isSeed: false,
    },
  ],
  workModeProjects: [
    {
      id: 'wmproj_1',
      name: '新书',
      viewport: { x: 0, y: 0, zoom: 1 },
      createdAt: 1,
      updatedAt: 1,
      nodes: [
        {
          id: 'wmnode_0',
          type: 'text',
          title: '开头',
          content: '从海边写起',
          x: 48,
          y: 200,
          width: 220,
          height: 120,
          collapsed: false,
          connections: [],
          createdAt: 1,
        },
      ],
    },
  ],
  aiMemories: [{ id: 'memory_1', type: 'fact', content: '养了一只猫', created_at: 1 }],
  studyGoals: [{ id: 'goal_1', title: '跑步', total: 10, completed: 2, unit: '公里', category: '运动', createdAt: 1 }],
  mediaCollection: [
    { id: 'media-1', title: '三体', type: 'book', status: 'want', star: 0, review: '', createdAt: 1, updatedAt: 1 },
  ],
  knowledgeCards: [{ id: 'kcard_1', title: '番茄', points: ['专注'], createdAt: 1 }],
  bodyStats: { heightCm: 170, records: [{ id: 'bs-1', date: '2026-03-04', weight: 60, note: '早上' }] },
};

let app: App;
let page: Page;

beforeAll(async () => {
  app = await startApp({ now, data: data as never });
  page = app.page;
  // What moves is tried elsewhere; here hundreds of dialogs come and go.
  await page.emulateMedia({ reducedMotion: 'reduce' });
});

/**
 * Reads the main process's store and not the page's, so what comes back has really left the form.
 * After a deletion there is nothing to find and the result is undefined.
 */
const storedRecord = ({ record }: RecordForm): JsonRecord | undefined =>
  record.find(app.main.store.read(record.key as never));

/** What another device does with the data, here by what the main process takes over from it. */
async function put(key: string, change: (value: unknown) => unknown): Promise<void> {
  // The change bypasses the page, which has to learn of it as it would of a change from outside.
  app.main.store.update(key, (value) => change(value) as never);
  const isSeen = async (): Promise<boolean> => {
    // The key is handed over as an argument because the function runs in the page and cannot see
    // this scope. A key without a value is read as null, so that it equals a stored null, as after
    // the drafts are cleared.
    const seen = await page.evaluate((key) => window.Store!.load(key as 'tasks') ?? null, key);
    return isDeepStrictEqual(seen, app.main.store.read(key as never));
  };
  // Without this wait a test could press save before the page knew of the change, and no conflict
  // would arise.
  await expect.poll(isSeen, { interval: 20 }).toBe(true);
}

/**
 * Narrows put to the one record of the form. The record must exist when this is called, since it
 * is passed on unchecked; a change that gives undefined takes it out, which is how the deletion
 * test uses it.
 */
const sync = ({ record }: RecordForm, change: (record: JsonRecord) => JsonRecord | undefined): Promise<void> =>
  put(record.key, (value) => record.put(value, change(record.find(value)!)));

const load = (): Promise<void> => app.reload();

/**
 * The buttons are pressed one after the other because a later one may appear only through an
 * earlier one. Within this function, open is that list of buttons and not the function itself.
 */
async function open({ at, open, field }: NewForm): Promise<void> {
  await app.go(...at);
  for (const button of open) await page.click(button);
  await page.waitForSelector(field);
}

/** What the record holds in the place that its field shows. */
function textOf({ text }: RecordForm, record: JsonRecord | undefined): unknown {
  // Follows a dotted path one name at a time: 'payload.title' on the job above leads to its
  // payload and then to 早报. A missing step gives undefined and does not throw.
  return text.split('.').reduce<unknown>((part, name) => (part as JsonRecord | undefined)?.[name], record);
}

/**
 * The counterpart of textOf for writing, on a copy. It goes two names deep at most:
 * 'payload.title' replaces the title and keeps the rest of the payload. A list is replaced by a
 * list with the written text as its one entry.
 */
function withText({ text }: RecordForm, record: JsonRecord, written: string): JsonRecord {
  const [name = '', inner] = text.split('.');
  const old = record[name];
  if (Array.isArray(old)) return { ...record, [name]: [written] };
  return { ...record, [name]: inner ? { ...(old as JsonRecord), [inner]: written } : written };
}

/** Closes what is open, as it stands, and takes the notices away. */
async function putAway(): Promise<void> {
  // Notices are removed by hand because one left over from an earlier case would satisfy the next
  // wait for a notice.
  await page.evaluate(() => {
    for (const dialog of document.querySelectorAll<HTMLElement>('.modal.show')) window._animClose!(dialog);
    for (const toast of document.querySelectorAll('.toast')) toast.remove();
  });
  await page.waitForSelector('.modal.show', { state: 'hidden' });
}

/**
 * An editable element that is no input has no value, so its text content counts. An empty input
 * gives '' and does not fall through, since only null and undefined do.
 */
const textIn = (field: string): Promise<string> =>
  page.locator(field).evaluate((element) => (element as HTMLInputElement).value ?? element.textContent);

test('no field of the application is missing in the tables of forms', async () => {
  const known = [...RECORD_FORMS, ...NEW_FORMS].map(({ root }) => root).concat(...Object.values(OTHER_FIELDS));
  // The pages are visited first so that fields which come into the document on such a visit are
  // searched as well.
  for (const { at } of NEW_FORMS) await app.go(...at);
  const unknown = await page.evaluate((roots) => {
    const places = roots.map((id) => `#${id}`).join();
    const fields = document.querySelectorAll<HTMLElement>(
      'input:not([type=search], [type=checkbox], [type=radio], [type=file], [type=range]), textarea, [contenteditable=true]',
    );
    // A field is known if it or an element around it has one of the listed ids. The others are
    // returned by id, or by their markup if they have none, so that a failure shows which field to
    // enter in the tables.
    return [...fields].filter((field) => !field.closest(places)).map((field) => field.id || field.outerHTML);
  }, known);
  expect(unknown).toEqual([]);
});

test('what two have written about the user stays, and so does a signature that is being typed', async () => {
  // Typing, the save from elsewhere, the blur and the change of address happen in one turn of the
  // page, with nothing awaited in between. The load at the end therefore shows what the blur has
  // merged at once: the typed text first, then the other one after an empty line.
  const told = await page.evaluate(() => {
    const type = (id: string, text: string): HTMLInputElement => {
      const field = document.getElementById(id) as HTMLInputElement;
      field.focus();
      field.value = text;
      // Setting a value by script fires no input event, so it is sent by hand to look like typing.
      field.dispatchEvent(new InputEvent('input', { bubbles: true }));
      return field;
    };
    const about = type('settings-user-profile', '爱爬山');
    void window.Store!.save('userProfile', '爱看海');
    about.dispatchEvent(new FocusEvent('blur'));
    location.hash = 'welcome';
    return window.Store!.load('userProfile');
  });
  expect(told).toBe('爱爬山\n\n爱看海');
  await page.waitForFunction(() => !window.Motion?.isBusy);
  await page.click('#profile-signature');
  await page.keyboard.type('慢慢来');
  // This save falls between two bursts of typing. The second has to continue behind 慢慢来, and the
  // other version may appear in the notice but not in the field.
  await page.evaluate(() => window.Store!.save('userData', { signature: '快一点' }));
  await page.keyboard.type('，不着急');
  await page.keyboard.press('Enter');
  await page.getByText('那边写的是「快一点」').waitFor();
  expect(await page.inputValue('#profile-signature')).toBe('慢慢来，不着急');
});

test('what the disk refuses about the user is stored the next time, as it was typed', async () => {
  await put('userProfile', () => '爱看海');
  await app.go('settings', 'profile');
  await app.without('userProfile', async () => {
    await page.fill('#settings-user-profile', '先写一句');
    // While that is on its way one types on.
    await page.locator('#settings-user-profile').evaluate((field: HTMLTextAreaElement) => {
      // The blur starts saving 先写一句, and the text changes in the same turn, before the refusal can
      // come back. The field must then hold on to the newer text and not return to the one that
      // failed.
      field.dispatchEvent(new FocusEvent('blur'));
      field.value = '换一句';
      field.dispatchEvent(new InputEvent('input', { bubbles: true }));
    });
    await app.told('数据保存到磁盘失败');
  });
  // The disk takes data again from here on. One more character and leaving the field must store
  // the whole text, including what was typed during the failed save.
  await page.focus('#settings-user-profile');
  await page.keyboard.press('ControlOrMeta+End');
  await page.keyboard.type('。');
  await page.keyboard.press('Tab');
  await app.keeps('userProfile', '换一句。');

  await app.go('welcome');
  const signature = (): Promise<unknown> => page.evaluate(() => window.Store!.load('userData')?.signature);
  await app.without('userData', async () => {
    await page.fill('#profile-signature', '再说');
    await page.press('#profile-signature', 'Enter');
    // The page's store must not go on holding the refused signature, while the field still shows
    // it.
    await expect.poll(signature).not.toBe('再说');
  });
  expect(await page.inputValue('#profile-signature')).toBe('再说');
  // A second Enter right behind the first would count as one with it.
  await page.press('#profile-signature', 'Tab');
  await app.keeps('userData', { signature: '再说' });
});

describe.each(RECORD_FORMS)('$name', (form) => {
  beforeEach(async () => {
    // The drafts go before the form opens; otherwise text left by an earlier case could turn up in
    // the field.
    await put('formDrafts', () => null);
    await put(form.record.key, () => data[form.record.key as keyof typeof data]);
    await open(form);
  });

  afterEach(putAway);

  test('who changes nothing writes nothing', async () => {
    const before = storedRecord(form);
    await page.click(form.save);
    // Compared too early, the record would look unchanged even if a write were on its way.
    await app.heard();
    expect(storedRecord(form)).toEqual(before);
  });

  test('what the phone changes meanwhile stays, and so does what was typed', async () => {
    await page.fill(form.field, '我写的');
    await sync(form, (record) => ({ ...record, ...form.other }));
    await page.click(form.save);
    // Saving reaches the main process a little later, hence the polling. String lets a list of one
    // pass as its text: ['我写的'] becomes 我写的.
    await expect.poll(() => String(textOf(form, storedRecord(form)))).toBe('我写的');
    expect(storedRecord(form)).toMatchObject(form.other);
    // What a saved record opens comes up with the notice; a node on the canvas has neither.
    if (form.root !== 'wm-canvas-world') await page.waitForSelector('.toast');
  });

  // Looks through the whole value of the key, because a second version or a restored record need
  // not stand where the first one stood.
  const everything = (): string => JSON.stringify(app.main.store.read(form.record.key as never));

  test.skipIf(form.isExact)(
    'of a text that both have written both versions are kept, and the user is told',
    async () => {
      await page.fill(form.field, '我写的');
      await sync(form, (record) => withText(form, record, '手机写的'));
      expect(await textIn(form.field)).toBe('我写的');
      await page.click(form.save);
      await page.getByText('两份都留下了').waitFor();
      for (const text of ['我写的', '手机写的']) await expect.poll(everything).toContain(text);
    },
  );

  test('a record that is deleted elsewhere comes back with what was typed, and the user is told', async () => {
    await page.fill(form.field, '我写的');
    await sync(form, () => undefined);
    await page.click(form.save);
    await page.getByText('你写的又存了回来').waitFor();
    await expect.poll(everything).toContain('我写的');
  });

  test('whoever leaves is asked, or finds it again', async () => {
    await page.fill(form.field, '写到一半');
    const button = form.leave ?? `#${form.root} [data-close]:visible`;
    // These are functions so that each way is tried in its turn, on the form as the way before has
    // left it.
    const ways = [
      () => page.keyboard.press('Escape'),
      () => page.locator(button).first().click(),
      () => page.mouse.click(5, 500),
    ];
    for (const leave of ways) {
      await leave();
      // A question waits a turn for the last one to leave. Some ways lead nowhere, and the text stands as before.
      await page.evaluate(() => new Promise((done) => setTimeout(done)));
      // Three things can happen. A question is cancelled and the form stays; the form is gone and
      // is opened again, where the draft must be; or nothing has moved.
      if (await page.isVisible('#confirm-modal')) await page.click('#confirm-cancel');
      else if (!(await page.isVisible(form.field))) {
        // Some lead back one step at a time.
        if (await page.isVisible('.modal.show')) await page.keyboard.press('Escape');
        await page.waitForSelector('.modal.show', { state: 'hidden' });
        await open(form);
      }
      // The source text of the way tried serves as the message, so a failure tells which one lost
      // the text.
      expect(await textIn(form.field), String(leave)).toBe('写到一半');
    }
  });
});

test.each([
  ['of changed records', RECORD_FORMS],
  ['of new records', NEW_FORMS],
])('what was typed and not saved is there after a reload: %s', async (_name, forms) => {
  await load();
  // Every form is filled before the one reload, so the drafts have to exist side by side without
  // replacing each other.
  for (const form of forms) {
    await open(form);
    // Digits are accepted by number fields as well as by text fields, so one value does for all
    // forms.
    await page.fill(form.field, '72');
    // As when the user turns to another window: what is typed is kept.
    await page.evaluate(() => dispatchEvent(new Event('blur')));
    await putAway();
  }
  await load();
  for (const form of forms) {
    await open(form);
    // A soft expectation lets the loop go on, so one run names every form that lost its text.
    expect.soft(await textIn(form.field), form.root).toBe('72');
    await putAway();
  }
});
