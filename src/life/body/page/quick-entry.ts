/*
 * Takes in one day's measurements and, if changed, the height from a form on the page. `save` asks
 * the weight check first, then `store` splits the input: the height goes into the stats, the
 * measures through `record` into the entry of that date. The first entry of a date also brings a
 * reward, once it has been kept.
 */
import { localDateStr } from '../../../base/data/shared/dates';
import { onClick } from '../../../base/dom/page/elements';
import { onEnter } from '../../../base/dom/page/keys';
import { followUp, modules } from '../../../shell/modules/page/modules';
import { keeping } from '../../../shell/store/page/keep';
import { type Edit, plainFields, RecordForm } from '../../../shell/ui/page/record-form';
import { showToast } from '../../../shell/ui/page/toast';
import { measuresOf, positiveNumber } from '../shared/body';
import { fieldOf, measuresIn, textsOf } from './fields';
import { getBodyRecords, loadBodyStats, saveBodyStats, upsertBodyRecord } from './records';
import { isWeightMeant } from './weight-check';

const FIELDS = ['date', 'weight', 'body-fat', 'muscle', 'waist', 'height'] as const;
type Texts = Record<(typeof FIELDS)[number], string>;

/** Its date stands at today and its height at the stored one, until the user changes them. */
export const quickEntry = new RecordForm<never, Texts>({
  id: 'bs-entry',
  keys: ['bodyStats', 'lifeSimProfile'],
  // There is never a record to load: an entry for a known date is merged later, by
  // `upsertBodyRecord`.
  find: () => undefined,
  show: () => ({ ...textsOf({}), date: localDateStr(), height: String(loadBodyStats().heightCm ?? '') }),
  ...plainFields(FIELDS, (name) => fieldOf('bs', name)),
});

function store({ changes, values }: Edit<never, Texts>): boolean {
  // A field that holds no number leaves the stored value as it is.
  const filled = Object.entries(measuresOf(measuresIn(values))).filter(([, value]) => value !== null);
  // Taken from the changes, not the values: the height is filled in beforehand, and an untouched
  // form would otherwise pass as input.
  const heightCm = positiveNumber(changes.height);
  if (filled.length === 0 && heightCm === null) {
    showToast('请至少填写一项数据', 'error');
    return false;
  }
  // Both writes load the stats afresh, so writing the record carries the new height along.
  if (heightCm !== null) saveBodyStats({ ...loadBodyStats(), heightCm });
  if (filled.length > 0) record(values.date, Object.fromEntries(filled));
  return true;
}

async function save(): Promise<void> {
  quickEntry.follow();
  if (!(await isWeightMeant('bs'))) return;
  await quickEntry.save(store, '已保存');
}

export function bindQuickEntry(): void {
  quickEntry.begin();
  onClick('bs-save-btn', save);
  for (const name of FIELDS) onEnter(fieldOf('bs', name), () => void save());
}

/**
 * The known dates have to be read before the write, or the new date would be among them and no
 * reward would follow. `written.date` is used since an unusable date has become today by then. A
 * second entry for 2026-08-14 updates the record but adds no event.
 */
function record(date: string, measures: Record<string, number | null>): void {
  const known = new Set(getBodyRecords().map((entry) => entry.date));
  const { answer: written, kept } = keeping(() => upsertBodyRecord(date, measures));
  const reward = (): void =>
    void modules.LifeSim?.addEvent('health', `health-${written.date}`, { source: 'body-stats' });
  if (!known.has(written.date)) void kept.then((isKept) => isKept && followUp(reward));
}
