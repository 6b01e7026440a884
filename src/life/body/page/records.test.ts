/*
 * Exercises the body records against a test disk, which is imported ahead of the store. Each test
 * starts from a fixed time, a height of 175, no records and an empty recycle bin, then goes
 * through the same functions as the pages and looks at what the store holds afterwards. `emit`
 * stands in for the pet's event bus and shows which entries were announced.
 */
import '../../../shell/store/page/test-disk';

import { beforeEach, expect, test, vi } from 'vitest';
import { modules } from '../../../shell/modules/page/modules';
import { keeping } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import { deleteBodyRecord, editBodyRecord, getBodyRecords, loadBodyStats, upsertBodyRecord } from './records';

const emit = vi.fn();

beforeEach(() => {
  // Without a zone the time is local, so today is 2026-08-14 wherever the tests run.
  vi.useFakeTimers({ now: new Date('2026-08-14T08:00:00') });
  void Store.save('bodyStats', { heightCm: 175, records: [] });
  void Store.save('trash', []);
  modules.PetBus = { emit, on: () => {} };
  emit.mockClear();
  // Vitest runs a function returned from `beforeEach` after the test, which brings the real clock
  // back.
  return () => vi.useRealTimers();
});

// Body fat is left out the second time and stays 20, waist is "" and becomes null, weight goes
// from 70.5 to 70. Only making a record emits the event, and only once it is kept, hence the wait
// before a single call is expected.
test('a second entry of a date merges: missing stays, empty clears, a number is set', async () => {
  const { answer: first, kept } = keeping(() =>
    upsertBodyRecord('2026-08-14', { weight: '70.5', bodyFat: 20, waist: 80 }, '早上'),
  );
  expect(first).toMatchObject({ id: expect.stringMatching(/^bs-20260814-\d+-\d{4}$/), muscle: null });
  upsertBodyRecord('2026-08-14', { weight: 70, waist: '' });
  expect(getBodyRecords()).toEqual([{ ...first, weight: 70, waist: null, updatedAt: expect.any(String) }]);
  await kept;
  expect(emit.mock.calls).toEqual([['exercise_done', { date: '2026-08-14' }]]);
});

// The text is replaced by today, so it gets into neither the record's date nor its id.
test('a date that is no date means today', () => {
  expect(upsertBodyRecord('"><img>', { weight: 70 }).date).toBe('2026-08-14');
});

test('records come by date, and a deleted one goes to the recycle bin', () => {
  const late = upsertBodyRecord('2026-08-13', { weight: 71 });
  upsertBodyRecord('2026-08-02', { weight: 72 });
  expect(getBodyRecords().map((record) => record.date)).toEqual(['2026-08-02', '2026-08-13']);
  // The second deletion no longer finds the id, so it gives false and adds nothing to the recycle
  // bin.
  expect([deleteBodyRecord(late.id), deleteBodyRecord(late.id)]).toEqual([true, false]);
  expect(Store.load('trash')).toMatchObject([{ type: 'bodyStat', item: late, label: '2026-08-13 身体数据' }]);
});

// `test.each` spreads the inner arrays, so `[[]]` hands over one empty array.
test.each([[undefined], [null], [[]], ['text'], [{ heightCm: 170, records: 'x' }]])(
  '%j reads as no records',
  (stored) => {
    void Store.save('bodyStats', stored as never);
    expect(loadBodyStats().records).toEqual([]);
  },
);

test('an edit may clear measurements, but neither all of them nor the height, and never shares a date', () => {
  const { id } = upsertBodyRecord('2026-08-13', { weight: 71, bodyFat: 20 });
  upsertBodyRecord('2026-08-12', { weight: 72 });
  const edit = (date: string, weight: string, heightCm = '') =>
    editBodyRecord(id, { date, note: '晚上', heightCm, measures: { weight, bodyFat: '', muscle: '', waist: '' } });
  // The order matters, as all three edit the same record. The first fails on the other record's
  // date; the second keeps its date, but would clear weight and body fat, the only measures it
  // has; the third moves it to a free day.
  expect([edit('2026-08-12', '70'), edit('', ''), edit('2026-08-10', '70')]).toEqual(['date-taken', 'empty', 'saved']);
  expect(getBodyRecords()[0]).toMatchObject({ id, date: '2026-08-10', weight: 70, bodyFat: null, note: '晚上' });
  expect(loadBodyStats().heightCm).toBe(175);
  // This record lacks the other measures altogether, which has to count as empty just like null.
  void Store.save('bodyStats', { heightCm: 175, records: [{ id, date: '2026-08-10', weight: 70 } as never] });
  expect(edit('', '')).toBe('empty');
  deleteBodyRecord(id);
  expect(edit('', '70', '180')).toBe('gone');
});

// Two stored records of one day are read as one, which may carry the other's id. The edit
// therefore looks up the date by id among the stored records and takes the merged record of that
// date: waist 80 comes from the twin, weight 70 from the edit.
test('a record that another device has written anew meanwhile is still found by its id', () => {
  const { id } = upsertBodyRecord('2026-08-13', { weight: 71 });
  const { records, ...stats } = loadBodyStats();
  const twin = { ...records[0]!, id: 'bs-phone', waist: 80, updatedAt: '2026-08-14T09:00:00.000Z' };
  void Store.save('bodyStats', { ...stats, records: [...records, twin] });
  expect(editBodyRecord(id, { measures: { weight: 70 } })).toBe('saved');
  expect(loadBodyStats().records).toMatchObject([{ date: '2026-08-13', weight: 70, waist: 80 }]);
});
