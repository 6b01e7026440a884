/*
 * Stores the daily reflections and has the model write short portraits from the latest five. A
 * save builds the new list in withEntry and hands it to keep, whose callback reports growth and
 * asks for a portrait once there are enough records. Deletions go through discard, which takes the
 * removed item for the trash along with the changed list. The model call is handed in from
 * outside; when a portrait is wanted before that, the chat is brought first.
 */
import { eveningDay } from '../../../base/data/shared/dates';
import { errorMessage } from '../../../base/data/shared/objects';
import { cutText, withoutHalfSentence } from '../../../base/data/shared/text';
import { bareText } from '../../../chat/models/shared/bare-text';
import { bring } from '../../../shell/modules/page/later';
import { followUp, modules } from '../../../shell/modules/page/modules';
import { discard } from '../../../shell/recycle/page/trash';
import { type Changes, keep } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import { inKeyOrder } from '../../../shell/store/shared/order';
import type { Day, ReflectionPoint, ReflectionRecord, ReflectionSummary } from '../../../shell/store/shared/records';
import { wordsOf } from '../../../shell/ui/shared/emphasis';
import { questionsOf, type ReflectionQuestion } from '../shared/daily-questions';
import { buildSummaryPrompt, PORTRAIT_RECORDS, pickLatestFiveReflections } from '../shared/portrait';

const POINT_LENGTH = 30;
const SUMMARY_LENGTH = 300;

type Entry = Omit<ReflectionRecord, 'createdAt' | 'updatedAt'>;
/** Phone and desktop may each have written one about the same day. */
export type ReflectionName = Pick<ReflectionRecord, 'date'> & Partial<Pick<ReflectionRecord, 'id'>>;
type AskModel = (prompt: string, done: (error: Error | null, text?: string) => void) => void;

let askModel: AskModel | undefined;

/** The chat hands over its model call when it loads. */
export function setReflectionAICallFn(call: AskModel): void {
  askModel = call;
}

/**
 * The day changes at four in the morning: at 03:59 on 6 March this still gives 5 March.
 */
export const getTodayDate = (): Day => eveningDay();

export const pickDailyQuestions = (date?: Day): ReflectionQuestion[] => questionsOf(date || getTodayDate());

/** Newest date first. */
export function getReflections(): ReflectionRecord[] {
  // Gives copies with both lists filled in. Code that has to recognise a stored record by identity
  // loads the raw list instead.
  return Store.load('dailyReflections', []).map((reflection) => ({
    ...reflection,
    qaList: reflection.qaList ?? [],
    reflectionList: reflection.reflectionList ?? [],
  }));
}

function find<R extends ReflectionName>(reflections: readonly R[], { date, id }: ReflectionName): R | undefined {
  const ofDay = reflections.filter((reflection) => reflection.date === date);
  // An id that isn't found gives nothing, never another record of that day. Without an id, a
  // record that has none itself comes before the first of the day.
  return ofDay.find((reflection) => reflection.id === id) ?? (id === undefined ? ofDay[0] : undefined);
}

/** Without an id, any of its date. */
export const getReflection = (name: ReflectionName): ReflectionRecord | null => find(getReflections(), name) ?? null;

export const getReflectionByDate = (date: Day): ReflectionRecord | null => getReflection({ date });

type NamedEntry = Omit<Entry, 'id'> & ReflectionName;

/** The list with the reflection that the entry names changed, or added. */
function withEntry(entry: NamedEntry): ReflectionRecord[] {
  const now = Date.now();
  const stored = Store.load('dailyReflections', []);
  // Searched in the raw list, as the comparison with `known` below works only on the very same
  // object.
  const known = find(stored, entry);
  // A known record keeps its place and the fields that the entry doesn't name. In a new one,
  // createdAt stands before the entry, which may bring its own; updatedAt comes last and is the
  // present time in both cases.
  return known
    ? stored.map((reflection) => (reflection === known ? { ...reflection, ...entry, updatedAt: now } : reflection))
    : inKeyOrder('dailyReflections', [...stored, { createdAt: now, ...entry, updatedAt: now } as ReflectionRecord]);
}

/**
 * Returns at once, without waiting for the disk. Who needs the outcome wraps the call in
 * `keeping`.
 */
export function saveReflection<E extends NamedEntry>(entry: E): E {
  void keep({ dailyReflections: withEntry(entry) }, () => {
    followUp(() => reportGrowth(entry));
    summarise();
  });
  return entry;
}

function reportGrowth({ date, qaList, reflectionList }: Omit<Entry, 'id'>): void {
  // One point or one answer that isn't blank will do. The event id holds only the date, so further
  // saves of that day report under the same id.
  const hasContent = reflectionList.length > 0 || qaList.some(({ answer }) => answer?.trim());
  if (date && hasContent) modules.LifeSim?.addEvent('reflection', `reflection-${date}`, { date });
}

export function addPoint(name: ReflectionName, type: ReflectionPoint['type'], text: string): void {
  const reflection = getReflection(name);
  const point = { type, text: cutText(text.trim(), POINT_LENGTH) };
  // Saves the whole record with its id, so a point added by date alone still lands in one record.
  if (reflection) saveReflection({ ...reflection, reflectionList: [...reflection.reflectionList, point] });
}

export function removePoint(name: ReflectionName, place: number): void {
  const reflection = getReflection(name);
  const point = reflection?.reflectionList[place];
  // A place beyond the end of the list changes nothing.
  if (!reflection || !point) return;
  const { date, id, reflectionList } = reflection;
  const entry = { ...reflection, reflectionList: reflectionList.toSpliced(place, 1) };
  // The date and id travel with the point, so that restoredPoint can find its reflection again.
  const removed = { type: 'reflectionPoint', item: { ...point, date, id }, label: `${date} ${point.text}` } as const;
  void discard([removed], { dailyReflections: withEntry(entry) }, summarise);
}

/** What to save to have a deleted point back; null when its reflection has gone, too. */
export function restoredPoint({ date, id, ...point }: ReflectionPoint & ReflectionName): Changes | null {
  const reflection = getReflection({ date, id });
  if (!reflection) return null;
  // The point comes back at the end of the list, not at its former place.
  return { dailyReflections: withEntry({ ...reflection, reflectionList: [...reflection.reflectionList, point] }) };
}

export function deleteReflection(name: ReflectionName): ReflectionRecord | null {
  const stored = Store.load('dailyReflections', []);
  const removed = find(stored, name);
  if (!removed) return null;
  // Compares objects rather than dates, so a second record of the same day stays.
  const kept = stored.filter((reflection) => reflection !== removed);
  void discard([{ type: 'reflection', item: removed, label: `每日一省 ${removed.date}` }], { dailyReflections: kept });
  return removed;
}

export const getReflectionSummaries = (): ReflectionSummary[] => Store.load('dailyReflectionSummaries', []);

/** Summarising the same five days again replaces their summary. The last one counts, also when a newer day was deleted. */
export function saveReflectionSummary(summary: string, sourceDates: Day[]): Promise<boolean> {
  // The dates come newest first, so the last is the oldest: 6 to 2 January are filed under the
  // 2nd.
  const date = sourceDates.at(-1)!;
  const fresh = { date, summary, sourceDates, updatedAt: Date.now() };
  const others = getReflectionSummaries().filter((known) => known.date !== date);
  return keep({ dailyReflectionSummaries: [...others, fresh] });
}

/** After each save, as soon as there are enough reflections. */
function summarise(): void {
  if (getReflections().length < PORTRAIT_RECORDS) return;
  // Nobody waits for this portrait, so a failure is only logged and the saved reflection stays as
  // it is.
  regenerateReflectionSummary().catch((error) => console.warn('[Reflection] 摘要生成失败', errorMessage(error)));
}

/** Questions are numbered: an earlier one that is answered after a later one knows less. */
let lastAsked = 0;
/**
 * If question 2 is answered before question 1, this is 2, and the answer to 1 is returned but not
 * stored.
 */
let lastAnswered = 0;

export async function regenerateReflectionSummary(): Promise<string> {
  const latest = pickLatestFiveReflections(getReflections());
  if (latest.length < PORTRAIT_RECORDS) throw new Error('至少需要 5 条记录');
  // Numbered before the first wait, so the numbers follow the order of asking.
  const asked = ++lastAsked;
  const answer = wordsOf(bareText(await ask(buildSummaryPrompt(latest)))).trim();
  const summary = withoutHalfSentence(answer, SUMMARY_LENGTH);
  // Thrown before lastAnswered moves on, so an empty answer doesn't shut out an earlier question
  // that is still open.
  if (!summary) throw new Error('摘要为空');
  if (asked < lastAnswered) return summary;
  lastAnswered = asked;
  const dates = latest.map(({ date }) => date);
  if (!(await saveReflectionSummary(summary, dates))) throw new Error('摘要没有写进磁盘');
  return summary;
}

async function ask(prompt: string): Promise<string> {
  // Right after the start the chat has not come yet.
  if (!askModel) await bring('聊天');
  return new Promise((resolve, reject) => {
    // Thrown inside the promise, this becomes a rejection like an error of the model. An answer
    // without text resolves as empty and fails in the caller as 摘要为空.
    if (!askModel) throw new Error('AI 未就绪');
    askModel(prompt, (error, text = '') => (error ? reject(error) : resolve(text)));
  });
}
