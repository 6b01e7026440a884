import { addDays, localDateStr } from '../../../base/data/shared/dates';
import { readNumber, roundTo } from '../../../base/data/shared/numbers';
import type { ChatAction } from '../../actions/shared/actions';

interface Category {
  category: string;
  type?: 'income';
  words: RegExp;
}

/** The first one with a word in the description decides. */
const CATEGORIES: readonly Category[] = [
  {
    category: '餐饮',
    words: /饭|餐|外卖|食堂|小吃|奶茶|咖啡|饮料|水果|零食|早餐|午饭|晚饭|午餐|晚餐|买菜|食材/,
  },
  { category: '交通', words: /打车|地铁|公交|高铁|机票|油费|停车|交通|出租/ },
  { category: '购物', words: /衣服|鞋|包|化妆品|护肤品|日用品|超市|淘宝|购物/ },
  { category: '娱乐', words: /电影|游戏|KTV|旅游|门票|娱乐/ },
  { category: '医疗', words: /看病|药|挂号|检查|医疗/ },
  { category: '工资', type: 'income', words: /工资|奖金|兼职|报销|理财|红包/ },
  { category: '其他', words: /租金|房租|物业|水电|电费|水费|网费|话费/ },
];

const TASK_VERBS = /交|完成|做|写|买|去|开会|提交|整理|复习/;
const DAYS_AHEAD: Readonly<Record<string, number>> = { 明天: 1, 后天: 2 };

/** A description and the amount at its end. What ends in a number itself, such as "午饭12块", is none. */
const ENTRY = /^(.*?[^\d\s.,，¥￥])[\s,，]*([¥￥]?\d[\d\s.,，]*[千万kw]?\s*(?:元|块钱?)?)$/is;
const ENDS_IN_AMOUNT = /\d\s*[百千万亿元块kw]$/i;

/** "@quick" and white space, as the user types it in front of a short entry. */
export const QUICK_PREFIX = /^@quick\s+/i;

/** Reads "@quick 午饭35" or "@quick 明天交报告" without a model. null: not understood. */
export function parseQuickInput(text: string, now: Date): ChatAction | null {
  const entry = text.replace(QUICK_PREFIX, '').trim();
  return parseTransaction(entry, now) ?? parseTask(entry, now);
}

function parseTransaction(entry: string, now: Date): ChatAction | null {
  const [, note = '', written] = ENTRY.exec(entry) ?? [];
  const amount = readNumber(written);
  if (!amount || roundTo(amount, 2) !== amount || ENDS_IN_AMOUNT.test(note)) return null;
  const found = CATEGORIES.find(({ words }) => words.test(note));
  const { category = '其他', type = 'expense' } = found ?? {};
  return { type: 'add_transaction', txn_type: type, category, amount, date: localDateStr(now), note };
}

function parseTask(entry: string, now: Date): ChatAction | null {
  if (!TASK_VERBS.test(entry)) return null;
  const daysAhead = DAYS_AHEAD[entry.slice(0, 2)] ?? 0;
  const text = daysAhead ? entry.slice(2).trim() : entry;
  return { type: 'add_task', text, period: 'daily', dueDate: localDateStr(addDays(now, daysAhead)) };
}
