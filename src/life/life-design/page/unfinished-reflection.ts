import { localDateStr } from '../../../base/data/shared/dates';
import { randomText } from '../../../base/data/shared/ids';
import { modules } from '../../../shell/modules/page/modules';
import { Store } from '../../../shell/store/page/store';
import type { Day, ReflectionAnswer, UnfinishedReflection } from '../../../shell/store/shared/records';
import { questionsOf } from '../../focus/shared/daily-questions';
import { modes } from './modes';

/** Whoever answers late in the evening may take so long for one more. */
const LINGERS_MS = 3_600_000;

export const newReflection = (date: Day, answers: readonly ReflectionAnswer[]) => ({
  id: `reflection_${Date.now()}_${randomText(5)}`,
  date,
  qaList: [...answers],
});

const stored = (): UnfinishedReflection | null => Store.load('unfinishedReflection') ?? null;

/** Stored with each answer: neither a restart nor a talk in between loses one. */
export function keepUnfinished(open: Omit<UnfinishedReflection, 'at'>): void {
  void Store.save('unfinishedReflection', { ...open, at: Date.now() });
}

export const forgetUnfinished = (): void => void Store.invalidate('unfinishedReflection');

/** The answers that were given before something else came up. */
export function pausedAnswers(date: Day): readonly ReflectionAnswer[] {
  const open = stored();
  return open?.isPaused && open.date === date ? open.answers : [];
}

/** After a restart in the midst of the day's questions the next answer is still one. */
export function resumeDailyReflection(): void {
  const open = stored();
  if (!open || open.isPaused || isOver(open)) return;
  const { date, answers } = open;
  const questions = questionsOf(date);
  if (answers.length < questions.length) modes.guide = { stage: 'asking', date, questions, answers };
  else becomePage(open);
}

function becomePage({ date, answers }: UnfinishedReflection): void {
  const { ReflectionModule } = modules;
  if (answers.length > 0 && !ReflectionModule?.getReflectionByDate(date))
    ReflectionModule?.saveReflection({ ...newReflection(date, answers), reflectionList: [] });
  forgetUnfinished();
}

/** The questions of a day end with it: the next morning nobody's greeting is an answer. */
const isOver = ({ date, at }: UnfinishedReflection): boolean => date !== localDateStr() && Date.now() - at > LINGERS_MS;

/** What was answered becomes that day's page. Says whether anybody was still being asked. */
export function closeOldReflection(): boolean {
  const open = stored();
  if (!open || !isOver(open)) return false;
  becomePage(open);
  if (modes.guide.stage === 'asking') modes.guide = { stage: 'idle' };
  return !open.isPaused;
}
