import { cutText } from '../../../../base/data/shared/text';
import { isPetDiary } from '../../../../life/memo/shared/diaries';
import { modules } from '../../../../shell/modules/page/modules';
import { keep } from '../../../../shell/store/page/keep';
import type { DiaryRecord } from '../../../../shell/store/shared/records';
import type { ChatAction } from '../../shared/actions';
import { dayOf, isPresent, Refusal, textOf, trimmedText } from '../../shared/fields';
import { fewFound, found, MAX_DELETED } from '../../shared/matching';
import { type ActionKind, opening } from './kind';
import { listOf, without } from './lists';

const WHAT = '这篇日记';
/** "YYYY-MM" */
const MONTH_LENGTH = 7;

/** What the companion wrote is never changed, deleted or counted. */
const ownDiaries = (): DiaryRecord[] => listOf('diaries').filter((diary) => !isPetDiary(diary));
const beginningOf = ({ content }: DiaryRecord): string => cutText(textOf(content), 30, '…');

/** By id, or all of a day. */
const diariesMeant = ({ id }: ChatAction, day: string): DiaryRecord[] =>
  found(
    ownDiaries().filter((diary) => (id ? diary.id === id : diary.date === day)),
    WHAT,
  );

function diaryToUpdate(action: ChatAction, now: Date): DiaryRecord {
  const meant = listOf('diaries').find(({ id }) => id === action.id);
  if (meant && isPetDiary(meant)) throw new Refusal('这是Lorwen自己的日记，改不了');
  return diariesMeant(action, dayOf(action.date, now, ''))[0]!;
}

function diariesToDelete(action: ChatAction, now: Date): DiaryRecord[] {
  const day = action.id ? '' : dayOf(action.date, now, '');
  if (!action.id && !day) throw new Refusal('没说是哪天的日记');
  return diariesMeant(action, day);
}

function diariesOfMonth(month: string): DiaryRecord[] {
  return found(
    ownDiaries().filter(({ date }) => trimmedText(date).slice(0, MONTH_LENGTH) === month),
    WHAT,
  );
}

const details = (diaries: readonly DiaryRecord[]): string[] =>
  diaries.slice(0, MAX_DELETED).map((diary) => `${diary.date} · ${beginningOf(diary)}`);

export const diaryKinds = {
  add_diary: {
    label: '写日记',
    fields: 'date（YYYY-MM-DD）、content',
    plan({ date, content }, now) {
      const day = dayOf(date, now);
      const text = textOf(content);
      return {
        ...opening(text, 40, `${day} · `),
        act() {
          if (!modules.saveDiary?.(day, text, null, true)) throw new Refusal('日记没有存上');
        },
      };
    },
  },
  update_diary: {
    label: '修改日记',
    fields: 'date（YYYY-MM-DD）、new_content',
    plan(action, now) {
      const diary = diaryToUpdate(action, now);
      if (!isPresent(action.new_content)) throw new Refusal('没说要改成什么');
      const content = textOf(action.new_content);
      return {
        line: `${diary.date} 修改内容`,
        details: [`原来：${beginningOf(diary)}`, `改成：${content}`],
        act() {
          if (!modules.saveDiary?.(diary.date, content, diary.id)) throw new Refusal('日记没有改好');
        },
      };
    },
  },
  delete_diary: {
    label: '删除日记',
    fields: 'id（优先）或 date（YYYY-MM-DD 只删那一天，YYYY-MM 会删掉整个月）',
    plan(action, now) {
      const month = action.id ? '' : trimmedText(action.date);
      if (!month || month.length > MONTH_LENGTH) {
        const diaries = diariesToDelete(action, now);
        return {
          line: diaries[0]!.date,
          details: details(diaries),
          act: () => void keep({ diaries: without('diaries', diaries) }),
        };
      }
      const diaries = diariesOfMonth(month);
      const { length } = diaries;
      const warning = length > MAX_DELETED ? `，超过 ${MAX_DELETED} 篇将被拒绝` : '';
      return {
        line: `${month}（整月 · 将删除 ${length} 篇日记${warning}）`,
        details: details(diaries),
        act: () => void keep({ diaries: without('diaries', fewFound(diaries, WHAT)) }),
      };
    },
  },
} satisfies Record<string, ActionKind>;
