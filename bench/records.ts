// The pages and dialogs of the user's own records after ten years of use: from the address or the click to the painted
// picture, and from a change to the next one.
import { startApp } from '../e2e/harness/app';
import { median, reportLimit } from './harness/report';
import { cards, records, tenYearsFolder } from './harness/ten-years';

const ROUNDS = 9;
/** Longer than a page's entrance. */
const REST_MS = 800;

/**
 * One a day, for a little over eight years.
 */
const dailyReflections = records(3000, 24, (createdAt, date) => {
  const question = { questionId: 'growth_1', category: 'growth', question: '今天学到了什么？' } as const;
  const content = { qaList: [{ ...question, answer: '慢一点' }], reflectionList: [] };
  return { id: `reflection_${createdAt}_abcde`, date, ...content, createdAt, updatedAt: createdAt };
});
const bodyRecords = records(1500, 48, (ms, date) => {
  const times = { createdAt: new Date(ms).toISOString(), updatedAt: new Date(ms).toISOString() };
  return { id: `bs-${ms}`, date, weight: 62, bodyFat: 20, muscle: 45, waist: 72, note: '', ...times };
});
/**
 * `total` is 100 and `completed` stays between 0 and 99, so no goal is reached. Each goal has 50
 * steps of progress, 10,000 in all; their times count back from now, whatever the age of the goal.
 */
const studyGoals = records(200, 400, (createdAt, _date, index) => {
  const progressLog = records(50, 20, (at) => ({ from: 1, to: 2, at }));
  const amounts = { total: 100, completed: index % 100, unit: '页', dailyTarget: 1, weeklyTarget: 7 };
  const times = { createdAt, updatedAt: createdAt, deadline: null };
  return { id: `goal_${createdAt}_1`, title: `目标 ${index}`, category: '阅读', ...amounts, ...times, progressLog };
});
/**
 * The type changes with every record and `star` runs from 0 to 5: index 7 gives a movie with one
 * star.
 */
const mediaCollection = records(800, 100, (createdAt, _date, index) => {
  const work = { type: (['book', 'movie', 'music'] as const)[index % 3]!, title: '活着', status: 'done' as const };
  const opinion = { star: index % 6, review: '很好看', coverColor: 'rose' };
  return { id: `media-${createdAt}-1000`, ...work, ...opinion, createdAt, updatedAt: createdAt, doneAt: createdAt };
});
const bodyStats = { heightCm: 170, records: bodyRecords };

/**
 * The lists that the ten years' folder doesn't hold are handed over as `data`.
 */
const app = await startApp({
  userData: tenYearsFolder(),
  data: { knowledgeCards: cards(1000), dailyReflections, bodyStats, studyGoals, mediaCollection },
  size: { width: 1400, height: 900 },
  freeze: false,
});
const { page } = app;

const PAGES = {
  welcome: '首页',
  calendar: '日历',
  'memo/diary': '日记本',
  'memo/petdiary': '宠物日记',
  'memo/task': '任务清单',
  'memo/task/itinerary': '行程',
  'memo/reflection': '每日一省',
  'memo/media': '书影音',
  'finance/monthly': '记账本',
  study: '规划',
  exercise: '身体数据',
  challenge: '挑战',
  stickynotes: '便利贴',
  knowledge: '知识库',
  ai: '聊天',
  pet: '宠物',
};

/** Goes to an address and gives the milliseconds until it is painted. */
const open = (address: string): Promise<number> =>
  page.evaluate(async (hash) => {
    const start = performance.now();
    // With the address already there, no `hashchange` would come and the wait below would never
    // end.
    if (location.hash === `#${hash}`) return 0;
    const followed = new Promise((done) => addEventListener('hashchange', done, { once: true }));
    location.hash = hash;
    await followed;
    // The timer is set inside the frame callback, so it fires after that frame is painted.
    await new Promise((done) => requestAnimationFrame(() => setTimeout(done)));
    return performance.now() - start;
  }, address);

/**
 * `measure` keeps its own clock, so whatever it prepares, and the rest between rounds, stays out
 * of the result. The fifth of nine sorted times is taken, so a few disturbed rounds hardly move
 * it.
 */
async function medianOf(measure: () => Promise<number>): Promise<number> {
  const times: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    times.push(await measure());
    await page.waitForTimeout(REST_MS);
  }
  return median(times);
}

for (const [address, name] of Object.entries(PAGES)) {
  // Each round starts from the settings, which aren't among the pages measured; the time of that
  // first step is dropped.
  const opening = await medianOf(async () => {
    await open('settings/general');
    await page.waitForTimeout(REST_MS);
    return open(address);
  });
  reportLimit({ name: `打开${name}`, value: opening, unit: 'ms', goal: 100 });
}

const DIALOGS = [
  ['memo/task', '#navbar-trash-btn', '回收站'],
  ['memo/diary', '#diary-new-btn', '写日记'],
  ['memo/diary', '.diary-card', '读日记'],
  ['memo/media', '#media-add-btn', '收藏书影音'],
  ['finance/monthly', '.transaction-item', '修改账单'],
  ['study', '.goal-foot > [title=编辑]', '编辑目标'],
  ['exercise', '.bs-row > .btn', '编辑身体数据'],
  ['challenge', '#challenge-sidebar-album', '成就印章册'],
  ['pet', '#pet-dex-btn', '命运图鉴'],
  ['stickynotes', '.sticky-note-card', '便利贴详情'],
  ['knowledge', '.knowledge-card', '知识卡'],
  ['ai', '#ai-knowledge-btn', '挑知识卡'],
] as const;
for (const [address, button, name] of DIALOGS) {
  // Returns at once when the last dialog was on the same page, as with the two on `memo/diary`.
  await open(address);
  await page.waitForTimeout(REST_MS);
  const opening = await medianOf(async () => {
    // Closes the dialog of the round before, so that the click doesn't meet one that is open
    // already. In the first round there is none to close.
    await page.keyboard.press('Escape');
    await page.waitForTimeout(REST_MS);
    return page.evaluate(async (selector) => {
      const start = performance.now();
      // Takes the first match in the page. Without a match it throws, which ends the benchmark
      // instead of timing an empty frame.
      document.querySelector<HTMLElement>(selector)!.click();
      await new Promise((done) => requestAnimationFrame(() => setTimeout(done)));
      return performance.now() - start;
    }, button);
  });
  reportLimit({ name: `打开${name}窗口`, value: opening, unit: 'ms', goal: 100 });
  // The last round leaves its dialog open, and the next address should start without it.
  await page.keyboard.press('Escape');
}

/** Changes something on the page shown, and gives the milliseconds until that is painted. */
const change = (what: 'write' | 'tick' | 'book' | 'learn' | 'search' | 'turn'): Promise<number> =>
  page.evaluate(async (act) => {
    // All three are looked up before the clock starts, whatever the change, so finding them isn't
    // counted. On a page without the search field `search` is null; only the `search` change
    // touches it, and that runs on the knowledge page.
    const task = window.getTasks?.('daily').find(({ completed }) => completed)?.id ?? '';
    const cards = window.Store!.load('knowledgeCards', []);
    const search = document.querySelector<HTMLInputElement>('#knowledge-search')!;
    const start = performance.now();
    // `learn` saves a new list in which only the first card differs, its mastery one higher, or 0
    // after 99. Saving isn't awaited: what counts is the next picture.
    if (act === 'write') window.saveDiary?.('2025-06-03', '又写了一篇新的日记');
    else if (act === 'tick') window.toggleTask?.(task);
    else if (act === 'turn') document.getElementById('next-month')!.click();
    else if (act === 'learn')
      void window.Store!.save('knowledgeCards', [
        { ...cards[0]!, mastery: (cards[0]!.mastery + 1) % 100 },
        ...cards.slice(1),
      ]);
    else if (act === 'search') {
      // Two texts in turn, so that each round changes the field. Of the 1000 card titles, 第 9
      // occurs in 111 (9, 90 to 99, 900 to 999) and 第 99 in 11.
      search.value = search.value === '第 9' ? '第 99' : '第 9';
      // Setting `value` from a script fires no event, so one is sent by hand.
      search.dispatchEvent(new InputEvent('input', { bubbles: true }));
    } else window.addTransaction?.('expense', '餐饮', 10, new Date().toLocaleDateString('sv'));
    await new Promise((done) => requestAnimationFrame(() => setTimeout(done)));
    return performance.now() - start;
  }, what);

const CHANGES = [
  ['calendar', 'turn', '日历翻一个月'],
  ['memo/diary', 'write', '写完一篇日记'],
  ['memo/task', 'tick', '改动一个任务'],
  ['finance/monthly', 'book', '记一笔账'],
  ['knowledge', 'learn', '改动一张知识卡'],
  ['knowledge', 'search', '搜索知识卡的一个字'],
] as const;
// The address is opened once for all nine rounds, so each change builds on the one before: the
// calendar's button for the next month is clicked nine times in a row.
for (const [address, what, name] of CHANGES) {
  await open(address);
  await page.waitForTimeout(REST_MS);
  reportLimit({ name: `${name}后重画`, value: await medianOf(() => change(what)), unit: 'ms', goal: 50 });
}
await app.remove();
