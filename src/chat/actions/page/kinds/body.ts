/*
 * Turns the body measurements of an action into a card and then into a saved record. The plan
 * keeps the readable values, lists the unreadable ones as left out and shows what was already
 * known. The deed writes to two places: height goes into the general stats, the other measures
 * into the record of the day.
 */
import { QUANTITIES } from '../../../../base/data/shared/quantities';
import { MEASURES, type Measure } from '../../../../life/body/shared/body';
import { followUp, modules } from '../../../../shell/modules/page/modules';
import type { Day } from '../../../../shell/store/shared/records';
import { amountOf, dayOf, newText, Refusal, textOf, trimmedText, Unclear } from '../../shared/fields';
import { type ActionKind, before, spoken } from './kind';

const NAMES: Record<Measure | 'height', readonly [name: string, unit: string]> = {
  weight: ['体重', 'kg'],
  bodyFat: ['体脂率', '%'],
  muscle: ['肌肉量', 'kg'],
  waist: ['腰围', 'cm'],
  height: ['身高', 'cm'],
};
/**
 * This order is also the order of the values on the card, with height last.
 */
const FIELDS = [...MEASURES, 'height'] as const;

const said = (field: keyof typeof NAMES, value: unknown): string =>
  `${NAMES[field][0]} ${textOf(value)}${NAMES[field][1]}`;

/** What is known of these already, on that day. */
function knownOf(fields: readonly (keyof typeof NAMES)[], day: Day): string {
  const stats = modules.ExerciseModule?.loadBodyStats();
  const record = stats?.records.find(({ date }) => date === day);
  // Height doesn't depend on the day, so it comes from the stats; the others come from that day's
  // record. Missing values, or a missing module, give an empty text.
  const known = fields.map((field) => [field, field === 'height' ? stats?.heightCm : record?.[field]] as const);
  return known.flatMap(([field, value]) => (value ? said(field, value) : [])).join(' · ');
}

export const bodyKinds = {
  add_body_record: {
    label: '记录身体数据',
    fields:
      'weight（体重，kg）、bodyFat（体脂率，%）、muscle（肌肉量，kg）、waist（腰围，cm）、height（身高，cm，记一次就够）、date（YYYY-MM-DD，不写就是今天）、note（选填）。每项都可以不写，但至少要有一项；同一天再记一次，会更新那天的记录。「体重 65.5，体脂 22.1」写成 {"type":"add_body_record","weight":65.5,"bodyFat":22.1}',
    plan(action, now) {
      // A 0 or "0" counts as not given, so a model that fills unused fields with zeros doesn't
      // cause an error. A text such as "65kg" is NaN for Number and stays in, for amountOf to
      // judge.
      const given = FIELDS.filter((field) => trimmedText(action[field]) && Number(action[field]) !== 0);
      // One unit can't fit several measures: with weight and waist both given, a "cm" would be
      // wrong for the weight, so it is ignored.
      const unit = given.length === 1 ? action.unit : '';
      const read = given.map((field) => [field, amountOf(action[field], QUANTITIES[field], unit)] as const);
      const values = read.filter(([, value]) => value !== null);
      // Tells values that were given but can't be read from no values at all, which the next line
      // handles.
      if (given.length > 0 && values.length === 0) throw new Unclear('数字看不懂');
      if (values.length === 0) throw new Unclear('没有能记下的数据');
      const day = dayOf(action.date, now);
      const note = newText(action.note);
      // Takes height out, so that measured holds just what belongs to the day. For weight 65.5 and
      // height 170, measured is { weight: 65.5 }.
      const { height, ...measured } = Object.fromEntries(values);
      const old = knownOf(
        values.map(([field]) => field),
        day,
      );
      return {
        line: [spoken(day, now), ...values.map(([field, value]) => said(field, value))].join(' · '),
        details: [old && before(old), note ?? ''],
        leftOut: read.flatMap(([field, value]) =>
          value === null ? `${NAMES[field][0]}「${trimmedText(action[field])}」看不懂，先不记` : [],
        ),
        act() {
          const body = modules.ExerciseModule;
          if (!body) throw new Refusal('身体数据还没准备好');
          // The stats are loaded afresh and merged, so everything else in them stays as it is at
          // that moment.
          if (height) body.saveBodyStats({ ...body.loadBodyStats(), heightCm: height });
          if (Object.keys(measured).length > 0) {
            // Has to be asked before the upsert, after which the day would always be found. It
            // keeps a second record of the same day from adding another health event.
            const isNew = !body.getBodyRecords().some(({ date }) => date === day);
            body.upsertBodyRecord(day, measured, note);
            if (isNew)
              followUp(() => modules.LifeSim?.addEvent('health', `health-${day}`, { source: 'ai-body-stats' }));
          }
          followUp(() => body.renderBodyStatsView());
        },
      };
    },
  },
} satisfies Record<string, ActionKind>;
