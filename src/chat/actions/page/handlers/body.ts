/*
 * Records body measurements from a chat action through the exercise module. Height goes into the
 * general stats, while the other measures go into the record of one day, so an action may write
 * either or both. The refusals for a missing module or no usable number come before the first
 * write.
 */
import { localDateStr } from '../../../../base/data/shared/dates';
import { MEASURES, type Measurements, positiveNumber } from '../../../../life/body/shared/body';
import { followUp, modules } from '../../../../shell/modules/page/modules';
import { dayOf, isPresent, Refusal, textOf } from '../../shared/fields';
import type { ForecastsOf, HandlersOf } from './handler';

export const bodyHandlers: HandlersOf<'add_body_record'> = {
  add_body_record(action) {
    const body = modules.ExerciseModule;
    if (!body) throw new Refusal('身体数据还没准备好');
    const height = positiveNumber(action.height);
    const measured = MEASURES.filter((name) => positiveNumber(action[name]) !== null);
    if (measured.length === 0 && height === null) throw new Refusal('没有能记下的数据');
    const day = dayOf(action.date, localDateStr());

    if (height !== null) body.saveBodyStats({ ...body.loadBodyStats(), heightCm: height });
    if (measured.length > 0) {
      // Must be read before the upsert, after which the day would always have a record. It limits
      // the event to the first measurements of a day: a second weighing on the same day updates
      // the record and earns nothing.
      const isNew = !body.getBodyRecords().some(({ date }) => date === day);
      const metrics: Measurements = Object.fromEntries(measured.map((name) => [name, positiveNumber(action[name])]));
      // Without a note `undefined` is passed, not an empty text.
      body.upsertBodyRecord(day, metrics, isPresent(action.note) ? textOf(action.note) : undefined);
      if (isNew) followUp(() => modules.LifeSim?.addEvent('health', `health-${day}`, { source: 'ai-body-stats' }));
    }
    followUp(() => body.renderBodyStatsView());
  },
};

export const bodyForecasts: ForecastsOf<keyof typeof bodyHandlers> = {
  add_body_record: ({ note }) => ({ lines: [textOf(note)] }),
};
