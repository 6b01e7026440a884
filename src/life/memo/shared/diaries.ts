import { msId, type Random, timedId } from '../../../base/data/shared/ids';
import { inKeyOrder } from '../../../shell/store/shared/order';
import type { DiaryRecord } from '../../../shell/store/shared/records';

/** The companion's own diaries are never shown, counted or summarised among the user's. */
export function isPetDiary(diary: DiaryRecord): boolean {
  return diary.pet === true || String(diary.id).startsWith('petdiary_');
}

/** What a search looks through. The stars around bold words are part of no sentence. */
export const searchedTexts = ({ content, date }: Pick<DiaryRecord, 'content' | 'date'>): string[] =>
  content.includes('**') ? [content, content.replaceAll('**', ''), date] : [content, date];

interface WrittenDiary {
  diaries: DiaryRecord[];
  diary: DiaryRecord;
  isNew: boolean;
}

/**
 * Changes the diary `editingId`, or adds a new one when there is none. `byChat`: the chat writes it for the user, under that
 * id.
 */
export function writeDiary(
  diaries: readonly DiaryRecord[],
  text: { date: string; content: string; editingId?: string | null; byChat?: boolean },
  now: number,
  random?: Random,
): WrittenDiary {
  const { date, content, editingId, byChat } = text;
  const edited = editingId ? diaries.find((diary) => diary.id === editingId) : undefined;
  const isTaken = (id: string): boolean => diaries.some((diary) => diary.id === id);
  const written = byChat
    ? { id: editingId ?? msId('aidiary_', now, isTaken), ai: true as const }
    : { id: timedId('diary_', now, isTaken, random) };
  const diary = edited ? { ...edited, date, content, updatedAt: now } : { ...written, date, content, timestamp: now };
  const others = diaries.filter((entry) => entry !== edited);
  return { diaries: inKeyOrder('diaries', [diary, ...others]), diary, isNew: !edited };
}
