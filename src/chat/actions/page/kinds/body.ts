import { MEASURES, type Measure, positiveNumber } from '../../../../life/body/shared/body';
import { followUp, modules } from '../../../../shell/modules/page/modules';
import { dayOf, isPresent, Refusal, textOf, trimmedText } from '../../shared/fields';
import type { ActionKind } from './kind';

const NAMES: Record<Measure, readonly [name: string, unit: string]> = {
  weight: ['体重', 'kg'],
  bodyFat: ['体脂率', '%'],
  muscle: ['肌肉量', 'kg'],
  waist: ['腰围', 'cm'],
};

/** null for what is absent or zero. */
function measureOf(value: unknown): number | null {
  const number = positiveNumber(value);
  if (number === null && trimmedText(value) && Number(value) !== 0) throw new Refusal('数字看不懂');
  return number;
}

export const bodyKinds = {
  add_body_record: {
    label: '记录身体数据',
    fields:
      'weight（体重，kg）、bodyFat（体脂率，%）、muscle（肌肉量，kg）、waist（腰围，cm）、height（身高，cm，记一次就够）、date（YYYY-MM-DD，不写就是今天）、note（选填）。每项都可以不写，但至少要有一项；同一天再记一次，会更新那天的记录。「体重 65.5，体脂 22.1」写成 {"type":"add_body_record","weight":65.5,"bodyFat":22.1}',
    plan(action, now) {
      const height = measureOf(action.height);
      const measured = MEASURES.flatMap((name) => {
        const value = measureOf(action[name]);
        return value === null ? [] : [[name, value] as const];
      });
      if (measured.length === 0 && height === null) throw new Refusal('没有能记下的数据');
      const day = dayOf(action.date, now);
      const note = isPresent(action.note) ? textOf(action.note) : undefined;
      const said = measured.map(([name, value]) => `${NAMES[name][0]} ${value}${NAMES[name][1]}`);
      return {
        line: [day, ...said, ...(height === null ? [] : [`身高 ${height}cm`])].join(' · '),
        details: note ? [note] : [],
        act() {
          const body = modules.ExerciseModule;
          if (!body) throw new Refusal('身体数据还没准备好');
          if (height !== null) body.saveBodyStats({ ...body.loadBodyStats(), heightCm: height });
          if (measured.length > 0) {
            const isNew = !body.getBodyRecords().some(({ date }) => date === day);
            body.upsertBodyRecord(day, Object.fromEntries(measured), note);
            if (isNew)
              followUp(() => modules.LifeSim?.addEvent('health', `health-${day}`, { source: 'ai-body-stats' }));
          }
          followUp(() => body.renderBodyStatsView());
        },
      };
    },
  },
} satisfies Record<string, ActionKind>;
