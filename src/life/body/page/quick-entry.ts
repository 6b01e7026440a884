import { onClick } from '../../../base/dom/page/elements';
import { clearedWhen, TodayField } from '../../../base/dom/page/fields';
import { onEnter } from '../../../base/dom/page/keys';
import { followUp, modules } from '../../../shell/modules/page/modules';
import { keeping } from '../../../shell/store/page/keep';
import { refuseFarDay } from '../../../shell/ui/page/far-day';
import { showToast } from '../../../shell/ui/page/toast';
import { measuresOf, positiveNumber } from '../shared/body';
import { fieldOf, filterMeasures, measureFields, readMeasures } from './fields';
import { getBodyRecords, loadBodyStats, saveBodyStats, upsertBodyRecord } from './records';

/** Gives what keeps the date at today when the page is entered. */
export function bindQuickEntry(): TodayField {
  const dateField = fieldOf('bs', 'date');
  const date = new TodayField(dateField);

  const save = async (): Promise<void> => {
    date.update();
    // A field that holds no number leaves the stored value as it is.
    const filled = Object.entries(measuresOf(readMeasures('bs'))).filter(([, value]) => value !== null);
    const heightCm = positiveNumber(fieldOf('bs', 'height').value);
    if (filled.length === 0 && heightCm === null) return showToast('请至少填写一项数据', 'error');
    if (refuseFarDay(dateField)) return;
    const { kept } = keeping(() => {
      if (heightCm !== null) saveBodyStats({ ...loadBodyStats(), heightCm });
      if (filled.length > 0) record(dateField.value, Object.fromEntries(filled));
    });
    const measures = measureFields('bs');
    const clear = (): void => {
      for (const field of measures) field.value = '';
      date.reset();
    };
    if (await clearedWhen(kept, [...measures, dateField], clear)) showToast('已保存', 'success');
  };

  date.reset();
  filterMeasures('bs');
  onClick('bs-save-btn', save);
  for (const name of ['date', 'weight', 'body-fat', 'muscle', 'waist', 'height'])
    onEnter(fieldOf('bs', name), () => void save());
  return date;
}

function record(date: string, measures: Record<string, number | null>): void {
  const known = new Set(getBodyRecords().map((entry) => entry.date));
  const { answer: written, kept } = keeping(() => upsertBodyRecord(date, measures));
  const reward = (): void =>
    void modules.LifeSim?.addEvent('health', `health-${written.date}`, { source: 'body-stats' });
  if (!known.has(written.date)) void kept.then((isKept) => isKept && followUp(reward));
}
