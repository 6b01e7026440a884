import { localDateStr } from '../../../base/data/shared/dates';
import { QUANTITIES, readQuantity } from '../../../base/data/shared/quantities';
import type { Calendar, SpokenDays } from '../../../base/data/shared/spoken-days';
import { spokenMoment } from '../../../base/data/shared/spoken-moments';
import { festivalsAround } from '../../../life/calendar/shared/festivals';
import type { ChatAction } from '../../actions/shared/actions';

interface Category {
  category: string;
  type?: 'income';
  words: RegExp;
}

/** The first one with a word in the description decides. */
const CATEGORIES: readonly Category[] = [
  // Whose money it is says more than what it was for: "报销机票".
  { category: '工资', type: 'income', words: /工资|奖金|兼职|报销|理财|(?<![发给送].*)红包/ },
  { category: '赠与', type: 'income', words: /压岁钱|给我[转打发]/ },
  { category: '其他', type: 'income', words: /收入|退[款费回了还]|利息|收益|分红|稿费|返现|还我/ },
  {
    category: '餐饮',
    words: /饭|餐|面包|外卖|食堂|小吃|奶茶|咖啡|饮料|水果|零食|早餐|午饭|晚饭|午餐|晚餐|买菜|食材/,
  },
  { category: '交通', words: /打车|地铁|公交|高铁|机票|油费|停车|交通|出租/ },
  { category: '购物', words: /衣服|鞋|(?<!红)包|化妆品|护肤品|日用品|超市|淘宝|购物/ },
  { category: '娱乐', words: /电影|游戏|KTV|旅游|门票|娱乐/ },
  { category: '医疗', words: /看病|药|挂号|检查|医疗/ },
  { category: '其他', words: /租金|房租|物业|水电|电费|水费|网费|话费/ },
];

const TASK_VERBS = /交|完成|做|写|买|去|开会|提交|整理|复习|打电话/;
/** Of these, what costs nothing: "打电话 10086" and "整理照片 2026" are no sums. */
const UNPAID = /完成|写|开会|提交|整理|复习|打电话/;
/** "交了房租" and "花了20买奶茶" are no longer to be done. */
const DONE = /(?:[花付交做写买去]|完成|提交|整理|复习)了/;
/** "每周五写周报" is more than one task, and "2小时后开会" and "过几天" need more than a calendar. */
const OPEN = /每(?:天|日|晚|早|个?月|年|周|星期|礼拜)|(?:小时|分钟|钟头|刻钟)[之以]?后|过几天/;

/** "交报告 2027" is about that year; "交物业费 2027" isn't. */
const DATED = /交|做/;

/** Letters, digits and signs before a number make it a part of something else: "T2", "30-40", "第3", "x2". */
const PART_OF_MORE = /[\p{Script=Latin}\d.:/第*×+~$€£-]$/u;
/** "房租2800押金500" may be two sums, and "去798看展60" is one. */
const TWO_NUMBERS = /\p{Script=Han}\d{2,}\p{Script=Han}{2,}\d[\d.]*[元块]?$/u;
const LONGEST_SUM = 20;
/** "作业一" and "13800138000" are no sums, nor is "0571". */
const NO_SUM = /^(?:[^\d十百千万块毛元]+|0\d+|\d{8,})$/;

const SPENT_ON = CATEGORIES.flatMap(({ words }) => words.source.match(/(?<=^|\|)\p{Script=Han}{2,}(?=$|\|)/gu) ?? []);
/** Between two bookings: "打车15、奶茶12", "打车15奶茶12", "理发38+洗头15". */
const BETWEEN = new RegExp(
  `[\\s,，、；;]+|(?<=[\\d元块钱])(?:\\s*[+＋]\\s*(?=\\p{Script=Han})|(?=${SPENT_ON.join('|')}))`,
  'u',
);

/** "@quick" and white space, as the user types it in front of a short entry. */
export const QUICK_PREFIX = /^@quick\s+/i;

/** Reads "@quick 午饭35 打车20" or "@quick 明天交报告" without a model. null: not understood. */
export function parseQuickInput(text: string, now: Date): ChatAction[] | null {
  const entry = text.replace(QUICK_PREFIX, '').trim();
  return parseTransactions(entry, now) ?? parseTask(entry, now);
}

interface Moment {
  days: SpokenDays | undefined;
  time: string | undefined;
  /** What is neither. */
  rest: string;
  /** A time is named, but not which one ("3点开会"), or a day that isn't when it is due ("写下周计划"). */
  isOpen: boolean;
}

/** null: the entry speaks of several days. */
function momentOf(text: string, now: Date, leans: Calendar['leans']): Moment | null {
  const today = localDateStr(now);
  // Where it stands alone, "1/20" is no fraction; nor is "1.20" in front of all else.
  const entry = text.replace(/(?<=^|\s)(\d{1,2})\/(\d{1,2})(?=\s|$)|^(\d{1,2})\.(\d{1,2})(?=\s)/, '$1$3月$2$4日');
  const { days, clock, rest } = spokenMoment(entry, { today, leans, festivals: festivalsAround(today) });
  const [first] = days;
  const [before, behind] = first
    ? [rest.slice(0, first.index), rest.slice(first.index + first.length).trim()]
    : ['', ''];
  if (days.length > 1 || (TWO_NUMBERS.test(rest) && bookingsIn(rest)?.length === 1)) return null;
  return {
    days: first,
    time: clock?.time ?? undefined,
    rest: rest
      .replace(first || clock?.time ? /(?<=^|\s)(?:(?:之|以)?前(?![往台面])的?|的)/ : '', '')
      .replace(/[。.！!]+$/, '')
      .trim()
      .replace(/\s{2,}/g, ' '),
    isOpen: (clock !== null && !clock.time) || (TASK_VERBS.test(before) && behind !== '' && !TASK_VERBS.test(behind)),
  };
}

interface Booking {
  note: string;
  amount: number;
}

/** The longest sum at the end of an entry, with the description before it. */
function bookingIn(entry: string): Booking | null {
  for (let at = Math.max(1, entry.length - LONGEST_SUM); at < entry.length; at++) {
    const [before, written] = [entry.slice(0, at), entry.slice(at)];
    const amount =
      /^\s/.test(written) || PART_OF_MORE.test(before) ? null : readQuantity(written, QUANTITIES.money).value;
    const note = before.replace(/[\s,，、；;:：=]+$/, '');
    if (amount && note && !NO_SUM.test(written)) return { note, amount };
  }
  return null;
}

/** "打车15 奶茶12" are two; "打车1 200" is one. null: something is left over. */
function bookingsIn(entry: string): Booking[] | null {
  const bookings: Booking[] = [];
  let words = '';
  for (const part of entry.split(BETWEEN)) {
    words = `${words} ${part}`.trim();
    const booking = bookingIn(words);
    if (!booking) continue;
    bookings.push(booking);
    words = '';
  }
  const whole = bookingIn(entry);
  return words ? whole && [whole] : bookings;
}

const categoryOf = (note: string): Category | undefined => CATEGORIES.find(({ words }) => words.test(note));

function parseTransactions(entry: string, now: Date): ChatAction[] | null {
  const { days, rest } = momentOf(entry, now, 'past') ?? {};
  const date = days?.from ?? localDateStr(now);
  const bookings = rest ? bookingsIn(rest) : null;
  // Nothing is spent tomorrow yet.
  if (!bookings?.length || date > localDateStr(now) || (days && days.to !== date)) return null;
  const isYear = (amount: number): boolean => /\d{4}$/.test(rest!) && Math.abs(amount - now.getFullYear()) <= 1;
  const isWork = ({ note, amount }: Booking): boolean =>
    !categoryOf(note) && (UNPAID.test(note) || (DATED.test(note) && isYear(amount)));
  if (bookings.some(isWork)) return null;
  return bookings.map(({ note, amount }) => {
    const found = categoryOf(note);
    const { category = '其他', type = 'expense' } = found ?? {};
    return { type: 'add_transaction', txn_type: type, category, amount, date, note };
  });
}

function parseTask(entry: string, now: Date): ChatAction[] | null {
  const { days, time, rest: text = '', isOpen } = momentOf(entry, now, 'future') ?? {};
  const dueDate = days?.to ?? localDateStr(now);
  const isTask = time || TASK_VERBS.test(text) || bookingIn(text);
  if (!text || !isTask || isOpen || OPEN.test(entry) || DONE.test(text) || dueDate < localDateStr(now)) return null;
  return [{ type: 'add_task', text, period: 'daily', dueDate, ...(time && { time }) }];
}
