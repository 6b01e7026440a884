import { eveningDay } from '../../../base/data/shared/dates';
import { randomText } from '../../../base/data/shared/ids';
import { modules } from '../../../shell/modules/page/modules';
import { whenKept } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { Day, ReflectionAnswer, UnfinishedReflection } from '../../../shell/store/shared/records';
import { questionsOf } from '../shared/daily-questions';
import { currentGuide, setGuide } from './guide-state';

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

/** The answers that were given before something else came up. Those of another day make way for this one's. */
export function pausedAnswers(date: Day): readonly ReflectionAnswer[] {
  const open = stored();
  if (open && open.date !== date) becomePage(open);
  return open?.isPaused && open.date === date ? open.answers : [];
}

/** After a restart in the midst of the day's questions the next answer is still one. */
export function resumeDailyReflection(): void {
  const open = stored();
  if (!open || isOver(open)) return;
  const { date, answers, isPaused } = open;
  const questions = questionsOf(date);
  if (answers.length === questions.length) becomePage(open);
  else if (!isPaused) setGuide({ stage: 'asking', date, questions, answers });
}

const textsOf = (answers: readonly ReflectionAnswer[]): string => JSON.stringify(answers.map(({ answer }) => answer));

/** A page of its own, whatever else was written about that day. The answers are forgotten once the disk has it. */
function becomePage({ date, answers, at }: UnfinishedReflection): void {
  const { ReflectionModule } = modules;
  if (!ReflectionModule) return;
  const isPage = ReflectionModule.getReflections().some(
    (page) => page.date === date && textsOf(page.qaList) === textsOf(answers),
  );
  if (answers.length > 0 && !isPage)
    ReflectionModule.saveReflection({ ...newReflection(date, answers), reflectionList: [] });
  void whenKept(['dailyReflections'], () => stored()?.at === at && forgetUnfinished());
}

/** The questions of a day end with its night: the next morning nobody's greeting is an answer. */
const isOver = ({ date }: UnfinishedReflection): boolean => date !== eveningDay();

/** What was answered becomes that day's page. Says whether anybody was still being asked. */
export function closeOldReflection(): boolean {
  const open = stored();
  if (!open || !isOver(open)) return false;
  becomePage(open);
  if (currentGuide().stage === 'asking') setGuide({ stage: 'idle' });
  return !open.isPaused;
}
