import { ownValue } from '../../../../base/data/shared/objects';
import { cutText } from '../../../../base/data/shared/text';
import { splitQuoteBlockFromText } from '../../../../shell/ui/shared/quote-block';
import type { EmotionSignal } from '../emotion';
import { guarded } from '../prompt/guarded';
import type { UserRecords } from '../user-records';
import type { Area, Lines } from './area';
import { AREAS } from './areas';
import { nearest } from './nearest';
import { type Period, spokenIn } from './periods';
import { memoryBank, moodTrend, userFacts } from './person';

const PAGES = {
  welcome: '首页',
  ai: 'Lorwen',
  calendar: '日历',
  memo: '记录',
  finance: '记账',
  study: '学习规划',
  stickynotes: '便利贴',
  settings: '设置',
  challenge: '挑战',
};

/** Pasted texts are read for their beginning alone. */
const READ_CHARS = 300;

export interface Asked {
  /** What the user says, the newest first, and the one before. */
  messages: readonly string[];
  /** How the newest one sounds. */
  signal: EmotionSignal;
  route: string;
}

const allowed = (records: UserRecords): Area[] =>
  AREAS.filter(({ permission }) => !permission || records.allows(permission));

/** What the prompt says of the areas that go along. */
export const areaRules = (records: UserRecords): string =>
  allowed(records)
    .flatMap(({ rule }) => rule ?? [])
    .join('\n\n');

/** What she may bring up by herself; "" for nothing. */
export function nudges(records: UserRecords): string {
  const told = allowed(records).flatMap(({ nudge }) => guarded(() => nudge?.(records) || '') || []);
  return told.length > 0 ? `【可以顺口提的小事】最多提一件，气氛不合适就一件也不提：${told.join('')}` : '';
}

/** Lines in their order, each told once. What fails costs only itself. */
export class Told {
  private readonly lines = new Set<string>();

  /** With its title, unless there is nothing to tell. */
  part(title: string, builds: readonly (() => Lines | undefined)[]): string[] {
    const lines: string[] = [];
    for (const build of builds)
      guarded(() => {
        for (const line of build() ?? []) if (line && !this.lines.has(line)) lines.push(line);
        for (const line of lines) this.lines.add(line);
        return '';
      });
    return lines.length > 0 ? [title && `【${title}】`, ...lines] : [];
  }
}

/** What the model gets to know of the user's records for one message. A broken record costs only its own part. */
export function dataDigest(records: UserRecords, { messages, signal, route }: Asked): string {
  const spoken = messages.map((message) => spokenIn(typedText(message), records.today));
  const areas = allowed(records);
  const periods = spoken.find((text) => text.periods.length > 0)?.periods ?? [];
  const isToday = ({ from, to }: Period): boolean => from === records.today && to === records.today;
  const told = new Told();
  return [
    `【当前页面】${ownValue(PAGES, route) ?? route}`,
    ...told.part('', [() => userFacts(records), () => memoryBank(records, signal), () => [moodTrend(records)]]),
    ...areas.flatMap((area) => told.part(area.title, [() => area.now?.(records)])),
    ...periods.flatMap((period) =>
      told.part(
        `用户问到的时间：${period.title}`,
        areas
          .filter(({ tellsToday }) => !(tellsToday && isToday(period)))
          .map((area) => () => area.during?.(records, period)),
      ),
    ),
    ...told.part('和这句话可能有关的记录', [
      () =>
        nearest(
          areas.flatMap((area) => area.byWords?.(records, periods) ?? []),
          spoken.map(({ rest }) => rest),
        ),
    ]),
    switchedOff(records),
  ]
    .filter(Boolean)
    .join('\n');
}

/** What the user has typed comes before what they quote. */
function typedText(message: string): string {
  const { rest, quote } = splitQuoteBlockFromText(message) ?? { rest: message, quote: '' };
  return cutText(`${rest}\n${quote}`.trim(), READ_CHARS);
}

/** What is told of the user's records, without what would stand there for anybody. */
export function ownLines(records: UserRecords, tell: (records: UserRecords) => Lines | undefined): string[] {
  const usual = new Set(tell(records.none));
  return (tell(records) ?? []).filter((line): line is string => !!line && !usual.has(line));
}

/** What each area holds of some days. */
export const periodParts = (records: UserRecords, period: Period): { title: string; lines: string[] }[] =>
  allowed(records)
    .map(({ title, during }) => ({ title, lines: ownLines(records, (of) => during?.(of, period)) }))
    .filter(({ lines }) => lines.length > 0);

function switchedOff(records: UserRecords): string {
  const titles = AREAS.filter(({ permission }) => permission && !records.allows(permission)).map(({ title }) => title);
  return titles.length > 0
    ? `【没有打开的数据】${titles.join('、')}：这些还没打开，你看不到。问到了就照实说，告诉用户可以去「设置 → 数据与安全 → 数据访问权限」打开，不要猜。`
    : '';
}
