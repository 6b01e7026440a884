import { QUICK_COMMANDS } from './quick-commands';

const WRITE_WORDS = /帮|记|添加|新建|创建|修改|编辑|删除|移除|清除|改一下|改下|签到|心情|花了|买了|吃了/;
const SPENDING_WORDS =
  /饭|餐|外卖|夜宵|打车|地铁|公交|加油|停车|咖啡|奶茶|买菜|超市|购物|房租|话费|水费|电费|工资|奖金/;
const PERSONA_WORDS =
  /你应该|你要|你以后|我希望你|别这么|不要这样|不要用|不要叫我|不要总|不要主动|不要加|保持这种|就要这种|这样很好|正式一点|随意一点|幽默一点|严肃一点|简洁一点|多说点|你是我的|你叫|身份是|角色是|性格|风格/;
/** Not "已经记录了 3 笔": that tells of what is stored. */
const CLAIMS =
  /帮你记|帮你添加|帮你新建|帮你创建|帮你把.*记|已添加|已经添加|已写入|写入了|记了一笔|记上|入账|记进账本|记好了|已经?记(?!录?了?\s*[\d一两几多])/;
const OFFERS = /[吗呢?？]\s*$|可以|能|要不要|需要|如果|要是|告诉我/;

/** Whoever asks to know, to see or to leave something wants no entry. */
const ASKS_TO_KNOW =
  /多少|几(?!乎|.*\d)|什么|啥|怎[么样]|咋|为何|哪|谁|是不是|有没有|是否|(?:[了过][吗么没]|上没)有?\s*[?？]?\s*$|看[看下一]|(?<!检)查[查看下一]|列[出个一]|[说讲]说|告诉我|推荐(?!的)|以内|总结|回顾|分析|盘点|统计|汇总|对比|占比|明细|(?:别|不用|不要)(?!忘).{0,3}[记写加]/;
const MAY_ASK =
  /(?:[吗么呢不吧?？]|没有?|来着)\s*$|每[天周月年次]|要\s*\d|比[上去昨前]|(.)不\1|还是(?!.*\d)|\d.*还是.*\d|如果|那[笔次]|上[次回]/;
/** Also "能帮我记一下吗？" */
const ASKS_TO_WRITE =
  /记一?[下笔个条]|记[上到进入]|(?:^|[就再请])记(?!得)|帮.{0,4}[记写加存]|添加|新建|创建|加[个一上]|写[进入到下]|签到|[改删]/;

/** A digit that may belong to a sum, unlike those of days, times and cups. */
const AMOUNT = /(?<!\d[.:：]?)\d(?![\d.]*\s*(?:[:：年月日号点时分秒天周个次人位杯碗份路楼折岁%％]|小时|公里))/;

/** Two line breaks, then one bracketed line without a "]" inside: `withoutHiddenNotes` finds them by this form. */
const note = (text: string): string => `\n\n[系统指令：${text}]`;

const ACTION_NOTE = note(
  // The words that call for it also stand in "帮我想想".
  '这条消息多半是记账或写入请求。要真的写进软件，回复末尾必须带上操作块，以 @@ACTION_START 开头、@@ACTION_END 结尾；只用文字答应不会被执行。删除、批量修改这类高风险操作，先在回复里跟对方确认。如果只是聊天或提问，照常回答就好。',
);
const PERSONA_NOTE = note(
  '对方正在训练你的自定义人格。回复末尾必须带上操作块，用 update_custom_persona 操作；它的 instructions 只写这一次新增或纠正的规则，用第三人称描述你自己。',
);

/** A sum that was spent or earned. */
const mentionsSpending = (text: string): boolean => SPENDING_WORDS.test(text) && AMOUNT.test(text);

const withoutQuotes = (text: string): string => text.replace(/^>.*$/gm, '');

/** The user's own words apart from questions, and whether there are any. */
function statedIn(text: string): { stated: string; asks: boolean } {
  const clauses = withoutQuotes(text).match(/[^，,。；;！!？?\n]+[？?]?/g) ?? [];
  const stated = clauses.filter(
    (clause) => !ASKS_TO_KNOW.test(clause) && (!MAY_ASK.test(clause) || ASKS_TO_WRITE.test(clause)),
  );
  return { stated: stated.join('，'), asks: stated.length < clauses.length };
}

/** What the model is told behind the user's words, for this one request only. */
export function hiddenNotes(text: string, persona: string | undefined): string {
  if (/@quick/i.test(text)) return '';
  const { stated } = statedIn(text);
  const wantsWrite = WRITE_WORDS.test(stated) || mentionsSpending(stated);
  const trains = persona === 'custom' && (PERSONA_WORDS.test(text) || /说话.*一点/s.test(text));
  return (wantsWrite ? ACTION_NOTE : '') + (trains ? PERSONA_NOTE : '');
}

/** Earlier versions stored the notes with the message. */
export function withoutHiddenNotes(text: string): string {
  return text.replace(/\n\n\[系统指令：[^\]]*\]/g, '');
}

/** A message without what the application's own buttons ask; "" when the user has added nothing but quotes. */
export function typedText(sent: string): string {
  const typed = Object.values(QUICK_COMMANDS).reduce((text, request) => text.replace(request, ''), sent);
  return typed === sent || withoutQuotes(typed).trim() ? typed : '';
}

/** Whether the user may take the words of a reply for a record that was made. `typed`: what it answers. */
export function claimsWrite(reply: string, typed: string): boolean {
  const { stated, asks } = statedIn(typed);
  if (mentionsSpending(stated)) return true;
  if (asks && !ASKS_TO_WRITE.test(stated)) return false;
  const sentences = reply.match(/[^。！!？?\n]+[？?]?/g) ?? [];
  return sentences.some((sentence) => CLAIMS.test(sentence) && !OFFERS.test(sentence));
}
