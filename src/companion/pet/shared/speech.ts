import { MINUTE_MS, tsToLocalDate } from '../../../base/data/shared/dates';
import type { Random } from '../../../base/data/shared/ids';
import type { PetBusDetail } from '../../../shell/bridge/shared/types';
import type { Ms, PetBehavior, PetHistoryEntry } from '../../../shell/store/shared/records';
import { mayTalk } from './behavior';
import type { Needs } from './care';

/** How long something the user did is worth a word. */
const EVENT_WINDOW = 5 * MINUTE_MS;
/** Least time between two lines about nothing in particular. */
const GAPS: Record<PetBehavior['speechDensity'], Ms> = {
  quiet: 30 * MINUTE_MS,
  normal: 15 * MINUTE_MS,
  rich: 5 * MINUTE_MS,
};

const HUNGRY = ['肚子有点空空的，还记得我喜欢吃什么吗？', '我不是馋，是真的饿了。好吧，也有一点馋'];
const SLEEPY = ['眼皮打架中……你忙你的，我眯一下下', '困了困了，肩膀借我靠五分钟'];

/** {n}: today's finished pomodoros. */
const AFTER = new Map<string, string[]>([
  ['pomodoro_done', ['今天第 {n} 颗番茄落地，我都吃饱啦', '刚看你专注了一整颗番茄，这就是最好的大餐！']],
  ['txn_added', ['记账的手越来越稳了', '账记得这么清楚，我偷吃的那块饼干不会也在里面吧']],
  ['exercise_done', ['有在好好关注自己，真好', '量完去喝口水吧，数字明天还会变的']],
  ['diary_added', ['手账又厚了一页，都是你的日子', '写完啦？放心，我没偷看……就瞄了一眼字数']],
  ['task_overdue', ['那件事还在等你，不急，一件一件来']],
]);

/** Lines for a time of the day. Each also reads well after a form of address and a comma. */
const MORNING = [
  '早上好呀，新的一天慢慢来',
  '早饭吃了没？别拿咖啡糊弄我',
  '今天先做哪件？挑个顺眼的就行',
  '我可是比你先醒的，虽然只早了五分钟',
];
const DAY = [
  '要不要开一颗番茄？我等着你的大餐',
  '坐好久了，起来晃两圈，回来我还在这儿',
  '水杯都快积灰了，喝一口？',
  '卡住了就先放着，去窗边站一会儿再说',
];
const EVENING = [
  '夜深了就早点休息，晚安前我都在',
  '忙完没？忙完就别想了，明天的归明天',
  '今天有什么好玩的？记两句，省得明天就忘了',
  '灯给你留着，慢慢收尾',
];

export interface Behaved {
  type: PetBusDetail['type'];
  at: Ms;
}

export interface SpeechContext {
  behavior: PetBehavior;
  states: Needs;
  /** What the user did lately, oldest first. */
  recent: readonly Behaved[];
  history: readonly PetHistoryEntry[];
}

function pomodorosOn(day: string, history: readonly PetHistoryEntry[]): number {
  const isFeast = (entry: PetHistoryEntry): boolean => entry.type === 'interact' && entry.sub === 'pomodoro-feast';
  return history.filter((entry) => isFeast(entry) && tsToLocalDate(Date.parse(entry.ts)) === day).length;
}

function linesFor(hour: number): string[] {
  if (hour < 11) return MORNING;
  return hour < 17 ? DAY : EVENING;
}

/** Chooses what the pet says. It remembers its last words, so that none follow themselves. */
export class PetSpeech {
  private lastLine = '';
  private lastChange: Ms = 0;

  constructor(private readonly random: Random = Math.random) {}

  /**
   * A line for this moment, or null when what stands may stay. It never scolds. Hunger, tiredness and what the user has
   * just done are worth a word at once, anything else waits for the pause that the user chose.
   */
  line({ behavior, states, recent, history }: SpeechContext, now: Ms): string | null {
    const hour = new Date(now).getHours();
    if (!mayTalk(behavior, hour)) return null;
    if (states.hunger < 30) return this.pick(HUNGRY, now);
    if (states.energy < 30) return this.pick(SLEEPY, now);
    const newest = recent.findLast(({ at }) => now - at < EVENT_WINDOW);
    const reactions = newest && AFTER.get(newest.type);
    if (reactions) {
      const count = pomodorosOn(tsToLocalDate(now), history) || 1;
      return this.pick(reactions, now).replace('{n}', String(count));
    }
    if (now - this.lastChange < GAPS[behavior.speechDensity]) return null;
    const line = this.pick(linesFor(hour), now);
    return behavior.address ? `${behavior.address}，${line}` : line;
  }

  private pick(lines: readonly string[], now: Ms): string {
    const index = Math.floor(this.random() * lines.length);
    const repeats = lines[index] === this.lastLine;
    this.lastLine = lines[repeats ? (index + 1) % lines.length : index] as string;
    this.lastChange = now;
    return this.lastLine;
  }
}
