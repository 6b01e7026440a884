/*
 * Plans writing, rewriting and deleting the user's diaries. The finders at the top turn an id, a
 * day or a month into records, and leave out or refuse those of the companion. A plan names the
 * records and shows the result; its deed writes through modules and throws a Refusal when that
 * reports failure.
 */
import { dayText } from '../../../../base/data/shared/day-names';
import { cutText } from '../../../../base/data/shared/text';
import { isPetDiary } from '../../../../life/memo/shared/diaries';
import { modules } from '../../../../shell/modules/page/modules';
import type { DiaryRecord } from '../../../../shell/store/shared/records';
import type { ChatAction } from '../../shared/actions';
import { dayOf, daysOf, Refusal, textOf, textUnder, trimmedText, Unclear } from '../../shared/fields';
import { identified, MAX_DELETED, oneFound, someFound } from '../../shared/matching';
import { type ActionKind, opening, type Plan, reached, readable, spoken, targetsOf } from './kind';
import { isMade, keepReplaced, listOf, realChanges } from './lists';
import { REWRITING, rewritten } from './rewriting';

const WHAT = '这篇日记';
const MONTH = /^\d{4}-\d{2}$/;

/** What the companion wrote is never changed, deleted or counted. */
const ownDiaries = (): DiaryRecord[] => listOf('diaries').filter((diary) => !isPetDiary(diary));
const beginning = ({ content }: DiaryRecord): string => cutText(textOf(content), 30, '…');
const nameOf = (diary: DiaryRecord): string => `${dayText(diary.date)} · ${beginning(diary)}`;

/** By id, else all of the day. */
function diariesMeant(action: ChatAction, day: string | null): DiaryRecord[] {
  // Looks through the whole list, because ownDiaries has already dropped these: without this
  // check, the search would go on by day and could reach another diary.
  if (listOf('diaries').some((diary) => diary.id === action.id && isPetDiary(diary)))
    throw new Refusal('这是Lorwen自己的日记，动不了');
  const diaries = ownDiaries();
  // A null day equals no date, so without a known id nothing is found.
  return someFound(identified(action, diaries) ?? diaries.filter(({ date }) => date === day), WHAT);
}

/** All of one day; of a longer time only a few, since more would be a misunderstanding. */
function diariesToDelete(action: ChatAction, now: Date): DiaryRecord[] {
  // The result is a span: a single day has equal from and to, a month runs from its first to its
  // last day, both included below.
  const days = daysOf(action.date, now, 'past');
  if (!action.id && !days) throw new Unclear('没说是哪天的日记');
  if (!days || days.from === days.to) return diariesMeant(action, days?.from ?? null);
  const diaries = ownDiaries().filter(({ date }) => days.from <= date && date <= days.to);
  const known = identified(action, diaries);
  // The limit is for months without an id. An id that is found within the span points to its
  // record, so the number of diaries around it doesn't matter.
  if (!known && diaries.length > MAX_DELETED)
    throw new Refusal(`将删除 ${diaries.length} 篇日记，超过 ${MAX_DELETED} 篇将被拒绝`);
  return someFound(known ?? diaries, WHAT);
}

export const diaryKinds = {
  add_diary: {
    label: '写日记',
    fields: 'date（YYYY-MM-DD）、content',
    plan(action, now) {
      const day = dayOf(action.date, now);
      const text = textUnder(action, 'content', ['date']);
      // Trimmed just for this test; the text is stored with its own spaces and line breaks.
      if (!text.trim()) throw new Unclear('没说要写什么');
      return {
        ...opening(text, 40, `${spoken(day, now)} · `),
        act(idOf) {
          const id = idOf('aidiary_');
          // When the action runs again after an interruption, the id is the same, so a diary that
          // was already written isn't written twice.
          if (isMade('diaries', id)) return;
          if (!modules.saveDiary?.(day, text, id, true)) throw new Refusal('日记没有存上');
        },
      };
    },
  },
  update_diary: {
    label: '修改日记',
    fields: `date（YYYY-MM-DD）。${REWRITING}`,
    plan(action, now): Plan {
      const diary = oneFound(diariesMeant(action, dayOf(action.date, now)), WHAT, nameOf);
      // Read anew at each call, since an earlier action of the card may have changed the diary. If
      // it is no longer found, the text from the time of the plan serves.
      const contentNow = (): string => ownDiaries().find(({ id }) => id === diary.id)?.content ?? diary.content;
      const rewrite = () => rewritten(contentNow(), action, textUnder(action, 'new_content', ['id', 'date']));
      // This first run is the preview for the card, and the deed runs the same rewriting again on
      // the text as it is then.
      const { content, details, leftOut } = rewrite() ?? {};
      realChanges(diary, { content });
      return {
        line: `${dayText(diary.date)} 修改内容`,
        details,
        leftOut,
        targets: targetsOf([diary], nameOf),
        settled: { add_text: '', old_text: '', new_content: content },
        // Blanks the partial instructions and gives the whole result instead. Adding "B" to "A"
        // twice would repeat the addition, while setting the full new text twice changes nothing
        // more.
        act() {
          const { content } = rewrite()!;
          // The old text is set aside before it is overwritten.
          keepReplaced('diary', diary, content, `${diary.date} · ${beginning(diary)}（改动前）`);
          if (!modules.saveDiary?.(diary.date, content, diary.id)) throw new Refusal('日记没有改好');
        },
      };
    },
  },
  delete_diary: {
    label: '删除日记',
    fields: 'date（YYYY-MM-DD 只删那一天，YYYY-MM 删那个月的，最多 5 篇）',
    plan(action, now): Plan {
      const diaries = diariesToDelete(action, now);
      const date = trimmedText(action.date);
      // For 2026-12 with 3 diaries this reads "12月（整月 · 将删除 3 篇日记）" while December 2026 is the
      // readable month. With a single diary, reached shows its name instead.
      const word = `${readable(date)}（${MONTH.test(date) ? '整月 · ' : ''}将删除 ${diaries.length} 篇日记）`;
      // Fixed when the plan is made, so a diary written later in the same month isn't deleted
      // along with those on the card.
      const ids = new Set(diaries.map(({ id }) => id));
      return {
        ...reached(targetsOf(diaries, nameOf), word, (name) => name),
        act() {
          if (!modules.removeDiaries?.(({ id }) => ids.has(id))) throw new Refusal('日记没有删掉');
        },
      };
    },
  },
} satisfies Record<string, ActionKind>;
