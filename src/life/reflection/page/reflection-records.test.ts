// @vitest-environment jsdom
import '../../../shell/store/page/test-disk';

import { afterEach, expect, test, vi } from 'vitest';
import { modules } from '../../../shell/modules/page/modules';
import { keeping } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { ReflectionRecord } from '../../../shell/store/shared/records';
import * as reflections from './reflection-records';

// The tests share one store, and LifeSim is a stub on the shared modules object; neither may reach
// the next test.
afterEach(() => {
  for (const key of ['dailyReflections', 'dailyReflectionSummaries', 'trash'] as const) void Store.invalidate(key);
  delete modules.LifeSim;
});

/**
 * The id comes from the date, so two entries of one day need different ids set by hand to count as
 * two records.
 */
const entry = (date: string, answer = '还好'): ReflectionRecord => ({
  id: `reflection_${date}`,
  date,
  qaList: [{ questionId: 'growth_1', category: 'growth', question: '今天怎么样？', answer }],
  reflectionList: [],
  createdAt: 0,
  updatedAt: 0,
});
const dates = () => reflections.getReflections().map(({ date }) => date);

test('a reflection of another edition without lists takes points like any other', () => {
  // This record has neither an id nor lists: it can be found by its date alone, and reading it
  // fills in empty lists.
  void Store.save('dailyReflections', [{ date: '2026-01-02' } as ReflectionRecord]);
  reflections.saveReflection(entry('2026-01-03'));
  // The leading blank is trimmed before the cut, so 30 of the 40 characters remain and none of
  // them is the blank.
  reflections.addPoint({ date: '2026-01-02' }, 'good', ` ${'长'.repeat(40)}`);
  expect(dates()).toEqual(['2026-01-03', '2026-01-02']);
  expect(reflections.getReflectionByDate('2026-01-02')?.reflectionList).toEqual([
    { type: 'good', text: '长'.repeat(30) },
  ]);
  reflections.deleteReflection({ date: '2026-01-03' });
  expect(Store.load('trash')?.[0]?.label).toBe('每日一省 2026-01-03');
});

test('a deleted point can come back', async () => {
  const point = { type: 'good', text: '早睡' } as const;
  reflections.saveReflection({ ...entry('2026-01-02'), reflectionList: [point] });
  reflections.removePoint({ date: '2026-01-02' }, 0);
  expect(reflections.getReflectionByDate('2026-01-02')?.reflectionList).toEqual([]);
  const [deleted] = Store.load('trash', []);
  // restoredPoint only works out the changes; saving them is up to the caller.
  await Store.save(reflections.restoredPoint(deleted!.item as never)!);
  expect(reflections.getReflectionByDate('2026-01-02')?.reflectionList).toEqual([point]);
  // With the reflection itself gone, the point has nowhere to return to.
  void Store.save('dailyReflections', []);
  expect(reflections.restoredPoint(deleted!.item as never)).toBe(null);
});

test('of what phone and desktop have written about one day, only the one that is edited changes', () => {
  const [ours, theirs] = [entry('2026-01-04', '电脑上写的'), { ...entry('2026-01-04', '手机上写的'), id: 'phone' }];
  void Store.save('dailyReflections', [ours, theirs]);
  // Each name carries an id, so the shared date doesn't matter: 早睡 goes to the phone's record and
  // 晚起 to the other.
  reflections.addPoint(theirs, 'good', '早睡');
  reflections.addPoint(ours, 'bad', '晚起');
  reflections.removePoint(theirs, 0);
  // Neither stored record has the id `third`, so this one is added although the day is known.
  reflections.saveReflection({ ...entry('2026-01-04', '又写了一篇'), id: 'third' });
  expect(reflections.getReflections()).toMatchObject([
    { ...ours, reflectionList: [{ text: '晚起' }], updatedAt: expect.any(Number) },
    { ...theirs, updatedAt: expect.any(Number) },
    { id: 'third', qaList: [{ answer: '又写了一篇' }] },
  ]);
});

test('only a reflection with something in it lets the user grow', async () => {
  const addEvent = vi.fn();
  modules.LifeSim = { addEvent } as never;
  // The answer is two blanks, which trim to nothing. The growth report runs in the callback of the
  // save, hence the wait for `kept`. Later a single point is content enough.
  await keeping(() => reflections.saveReflection(entry('2026-01-01', '  '))).kept;
  expect(addEvent).not.toHaveBeenCalled();
  await keeping(() => reflections.addPoint({ date: '2026-01-01' }, 'bad', '又熬夜了')).kept;
  expect(addEvent).toHaveBeenCalledWith('reflection', 'reflection-2026-01-01', { date: '2026-01-01' });
});

// Four saves ask nothing. The fifth covers 1 to 5 January and the sixth 2 to 6 January; each
// portrait is filed under the oldest of its days, so both stay. The 400 characters hold no
// sentence end and are cut to 300.
test('from the fifth reflection on, each save asks once for a portrait of the last five days', async () => {
  const prompts: string[] = [];
  reflections.setReflectionAICallFn((prompt, done) => {
    prompts.push(prompt);
    done(null, `  ${'你'.repeat(400)}`);
  });
  for (const day of [1, 2, 3, 4, 5, 6]) await keeping(() => reflections.saveReflection(entry(`2026-01-0${day}`))).kept;
  await expect.poll(() => reflections.getReflectionSummaries()).toHaveLength(2);
  expect(prompts).toHaveLength(2);
  expect(prompts[1]).toContain('日期: 2026-01-06\nQ: 今天怎么样？\nA: 还好\n反省:\n---\n日期: 2026-01-05');
  expect(reflections.getReflectionSummaries().map(({ date, summary }) => [date, summary.length])).toEqual([
    ['2026-01-01', 300],
    ['2026-01-02', 300],
  ]);
});

test('a portrait is plain words that end with a whole sentence, and one that comes late takes no newer one away', async () => {
  void Store.save(
    'dailyReflections',
    [1, 2, 3, 4, 5].map((day) => entry(`2026-01-0${day}`)),
  );
  // The callbacks are collected, so that the second question can be answered before the first.
  const answers: ((text: string) => void)[] = [];
  reflections.setReflectionAICallFn((_prompt, done) => answers.push((text) => done(null, text)));
  const [early, late] = [reflections.regenerateReflectionSummary(), reflections.regenerateReflectionSummary()];
  await expect.poll(() => answers).toHaveLength(2);
  // The sentence is 40 × 6 + 7 = 247 characters long. With the 100 after it the text would pass
  // 300, so it ends at the full stop; the introduction and the heading sign go as well.
  answers[1]!(`以下是你的画像：\n# ${'你最近很累，'.repeat(40)}但一直在努力。${'你'.repeat(100)}`);
  await late;
  answers[0]!('旧的');
  await early;
  expect(reflections.getReflectionSummaries()).toMatchObject([{ summary: expect.stringMatching(/^你.*努力。$/) }]);
});

// Without 6 January the five days are 1 to 5, filed under the 1st; with it they are 2 to 6, filed
// under the 2nd. The last call replaces the portrait of the 1st and puts it at the end, where the
// current one belongs.
test('a portrait of earlier days counts again once a newer day has been deleted', async () => {
  void Store.save(
    'dailyReflections',
    [1, 2, 3, 4, 5, 6].map((day) => entry(`2026-01-0${day}`)),
  );
  reflections.setReflectionAICallFn((prompt, done) => done(null, prompt.includes('01-06') ? '六天' : '五天'));
  reflections.deleteReflection({ date: '2026-01-06' });
  // Deleting a reflection asks for no portrait by itself, so the test does.
  await reflections.regenerateReflectionSummary();
  reflections.saveReflection(entry('2026-01-06'));
  await expect.poll(() => reflections.getReflectionSummaries().at(-1)).toMatchObject({ summary: '六天' });
  reflections.deleteReflection({ date: '2026-01-06' });
  await reflections.regenerateReflectionSummary();
  expect(reflections.getReflectionSummaries().map(({ summary }) => summary)).toEqual(['六天', '五天']);
});

test('until four in the morning the questions are those of the evening', () => {
  // Only Date is faked; timers stay real. The strings name no zone and are read as local time.
  vi.useFakeTimers({ toFake: ['Date'] });
  const dayAt = (time: string) => vi.setSystemTime(new Date(time)) && reflections.getTodayDate();
  expect(['2026-03-06T03:59', '2026-03-06T04:00'].map(dayAt)).toEqual(['2026-03-05', '2026-03-06']);
  vi.useRealTimers();
});
