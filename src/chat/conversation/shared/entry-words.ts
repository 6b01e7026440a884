import { amountOf } from '../../../life/accounting/shared/transactions';
import type { Day, TransactionRecord } from '../../../shell/store/shared/records';
import { withoutQuotes } from '../../../shell/ui/shared/quote-block';
import { QUICK_COMMANDS } from './quick-commands';

/** Not "我记得你说过" and "忘记带伞了". */
const WRITE_WORDS =
  /(?<!忘|难|登|笔|日|标|传|书)记(?!得|性|忆|者|仇|恨|录片|不)|^记得|[要请]记得|提醒我|添加|新建|创建|(?:修改|编辑|删除|移除|清除)(?!了)|把.{1,12}删[了掉]|加个(?:任务|待办|提醒)|写[进到]|改一下|改下|签到|帮我?.{0,6}[写加存建删改移]/;
const SPENDING_WORDS =
  /饭|餐|外卖|夜宵|打车|地铁|公交|加油|停车|咖啡|奶茶|买菜|超市|购物|房租|话费|水费|电费|工资|奖金|花了|买了/;
/** Not "已经记录了 3 笔", nor "你今天已经记了日记": that tells of what is stored. */
const CLAIMS =
  /帮你记|帮你添加|帮你新建|帮你创建|帮你把.*记|已添加|已经添加|已写入|写入了|记了一笔|记上|入账|记进账本|记[好下][了啦]|(?<!(?<![帮给替为])你[^，。]{0,8})已经?记(?!录?了?\s*[\d一两几多])/;
/** "帮你把「复诊」加到周一了", "已经帮你把目标调整为每天 50 个". */
const DEEDS =
  /帮你(?:把.{1,30}|.{0,4})(?:记|[加放挪移排改设存](?:到|进|在|成|好|上)|写[进入到]|调整?[到为])(?:.*[了啦]|(?<=已经?帮你.*))/;
const OFFERS = /[吗呢?？]\s*$|可以|能|要不要|需要|如果|要是|告诉我/;

/** Whoever asks to know, to see or to leave something wants no entry. */
const ASKS_TO_KNOW =
  /多[少久长远]|几(?!乎|.*\d)|什么|啥|怎[么样]|咋|为何|哪|谁|是不是|有没有|是否|(?:[了过][吗么没]|上没)有?\s*[?？]?\s*$|看[看下一]|(?<!检)查[查看下一]|列[出个一]|[说讲]说|告诉我|推荐(?!的)|以内|总结|回顾|分析|盘点|统计|汇总|对比|占比|明细|(?:别|不用|不要)(?!忘).{0,3}[记写加]/;
const MAY_ASK =
  /(?:[吗么呢不吧?？]|没有?|来着)\s*$|每[天周月年次]|要\s*\d|比[上去昨前]|(.)不\1|还是(?!.*\d)|\d.*还是.*\d|如果|那[笔次]|上[次回]/;
/** Also "能帮我记一下吗？" */
const ASKS_TO_WRITE =
  /记一?[下笔个条]|记[上到进入]|(?:^|[就再请])记(?!得)|帮.{0,4}[记写加存]|添加|新建|创建|加[个一上]|写[进入到下]|签到|[改删]/;

/** A sum, unlike numbers of days, floors, steps and cups: "20块", or a number with nothing counted behind it. */
const AMOUNT =
  /(?<!\d[.:：]?|[a-z])\d[\d.,]*\s*(?:[块元毛]|$|[吧吗呢啊啦呀哦了的记补忘改写])(?!\s*一?[杯份碗个斤瓶次张])/i;

/** "工资8000", in front of a question, is what that builds on, not what has just been earned. */
const PREMISE = /^(?!.*[了花买付刚今昨记加写])(?:我|.*(?:工资|月薪|奖金|房租|话费|[水电]费)).*\d/;

/** A sum that was spent or earned. */
const mentionsSpending = (text: string): boolean =>
  text.split('，').some((clause) => SPENDING_WORDS.test(clause) && AMOUNT.test(clause.trim()));

/** The user's own words apart from questions, and whether there are any. */
function statedIn(text: string): { stated: string; asks: boolean } {
  const clauses = withoutQuotes(text).match(/[^，,。；;！!？?\n]+[？?]?/g) ?? [];
  const stated = clauses.filter(
    (clause) => !ASKS_TO_KNOW.test(clause) && (!MAY_ASK.test(clause) || ASKS_TO_WRITE.test(clause)),
  );
  const asks = stated.length < clauses.length;
  return { stated: stated.filter((clause) => !asks || !PREMISE.test(clause)).join('，'), asks };
}

/** Whether the user's words ask for a record, or tell of a sum. */
export function wantsEntry(text: string): boolean {
  const { stated } = statedIn(text);
  return WRITE_WORDS.test(stated) || mentionsSpending(stated);
}

const states = (reply: string, isMeant: (sentence: string) => boolean): boolean =>
  (reply.match(/[^。！!？?\n]+[？?]?/g) ?? []).some((sentence) => isMeant(sentence) && !OFFERS.test(sentence));

/** Whether a reply says by itself that something was done for the user. */
export const claimsDeed = (reply: string): boolean => states(reply, (sentence) => DEEDS.test(sentence));

/** Whether the user may take the words of a reply for a record that was made. `typed`: what it answers. */
export function claimsWrite(reply: string, typed: string): boolean {
  const { stated, asks } = statedIn(typed);
  if (mentionsSpending(stated)) return true;
  if (asks && !ASKS_TO_WRITE.test(stated)) return false;
  return states(reply, (sentence) => CLAIMS.test(sentence) || DEEDS.test(sentence));
}

/** Whether a sum of the user's words is in the books of that day: a reply may rightly say that there is nothing to write. */
export function isBooked(typed: string, bills: readonly TransactionRecord[], today: Day): boolean {
  const sums = (typed.match(/\d+(?:\.\d+)?/g) ?? []).map(Number);
  return bills.some((bill) => bill.date === today && sums.includes(amountOf(bill)));
}

/** A message without what the application's own buttons ask; "" when the user has added nothing but quotes. */
export function typedText(sent: string): string {
  const typed = Object.values(QUICK_COMMANDS).reduce((text, request) => text.replace(request, ''), sent);
  return typed === sent || withoutQuotes(typed).trim() ? typed : '';
}
