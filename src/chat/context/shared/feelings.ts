import type { AiEmotionLogEntry } from '../../../shell/store/shared/records';
import { withoutQuotes } from '../../../shell/ui/shared/quote-block';

type LowMood = AiEmotionLogEntry['signal'];

const anyOf = (words: string): string => `(?:${words.trim().split(/\s+/).join('|')})`;

/** All that may stand between whoever speaks and the feeling. With anything else there, it is about something else. */
const BEFORE =
  anyOf(`今天 今晚 今早 昨天 昨晚 刚才 刚刚 现在 最近 近来 这几天 这两天 这阵子 这段时间 这周 每天 天天 一整天 整天 晚上 早上
  我 自己 心里 内心 身体 心 整个人 一个人 感觉 感到 总觉得 只觉得 觉得 有种 真的是 真的 真是 真 实在 确实 其实 就是 是 就 一直 总是 老是 又 也 都 还是 还 已经
  突然 开始 忍不住 没忍住 周[一二三四五六日末] 莫名其妙 莫名 越来越 简直 可能 好像 怎么 为什么 是不是 [做干]?什么都 对什么都 一点 这么 那么 快要 快 要 有时候 有时 有点儿 有点 有些
  好 很 太 挺 蛮 特别 非常 超级 超 十分 格外 更 极其 唉 哎 呜`);
const BEHIND = anyOf(`[死坏极透惨瘫趴爆炸疯到]我? 了 啦 啊 呀 呢 哦 噢 喔 吧 诶 唉 嘛 哇 的 呜 哈+ 救救我
  的一天 [得到](?:很|慌|要命|要死|不行|睡不着|吃不下|想哭|喘不过气|不想.{1,3}|哭|崩溃|失眠)`);
/** Also what brings the feeling about: "今天被骂了好委屈", "和他吵架好难过", "老板让我好生气", "一想到上班就焦虑". */
const BEGINNING = `(?:^|(?<!得)我|让人|[了完]|的时候|又.{1,4}(?=又)|越.{1,6}(?=越)|一想到.{1,8}|^${BEFORE}*(?:和|跟|被|因为).{1,10}?)`;

const feeling = (words: string, beginning = BEGINNING): RegExp =>
  new RegExp(`${beginning}(?:${BEFORE}*${anyOf(words)}${BEHIND}*){1,2}$`);

const WORK = anyOf(
  `上班 加班 上学 上课 学习 工作 考试 考研 考公 论文 备考 复习 干活 带娃 带孩子 出差 搬家 通勤 熬夜 生活 心理 精神 经济 房贷 家里`,
);

/** The first that matches counts, so the gravest stands first. */
const FEELINGS: readonly (readonly [LowMood, RegExp])[] = [
  [
    'distress',
    feeling(`[撑坚持熬扛顶]+不[住了到] [撑坚持熬扛]+不下去 不知道还能撑多久 崩溃 心态崩 绝望 无助 走投无路 生无可恋 想放弃 想放弃一切 一无是处 什么都做不好
      个?没用 个没用的人 个?废物 [好太很]失败 个?失败者 (?:没有?人|谁都不)(?:在乎|爱|理解|需要|关心|要)我 (?:人生|全|一切都|彻底)完 (?:看不到|没有?)(?:任何|什么|一点)?(?:希望|未来|出路|意义)
      (?:人生|未来)(?:没有?|一片)(?:任何|什么)?(?:意义|希望|黑暗) 希望都没有 不知道(?:自己|人生|未来|以后)?(?:的|该|应该)?(?:往|朝)?(?:哪个|什么)?方向(?:走|在哪|努力)?`),
  ],
  ['wronged', feeling('委屈 不公平 被误解 被冤枉 没有?人懂我')],
  ['angry', feeling('生气 愤怒 [气烦]死我? 气人 越想越气 火大 受够')],
  ['anxious', feeling('焦虑 害怕 担心 紧张 不安 忐忑 心慌 迷茫 [很好]怕 [很好]担心.+ [很好]害怕.+')],
  [
    'sad',
    feeling(`难过 (?<=心里?.{0,4})难受 伤心 失落 沮丧 不开心 (?:高兴|开心|快乐)不起来 受挫 孤独 孤单 闷闷不乐 emo 失恋 分手 (?<!把.{0,6})分(?=了) 想哭 (?<!也)哭 哭了一.{1,2} 哭了[好很]久 眼泪止不住
      (?:心情|情绪)(?:很|好|特别|有点|太|非常)?(?:差|不好|低落|糟糕?) (?:爷爷|奶奶|外[婆公]|姥[姥爷]|爸爸?|妈妈?)(?:去世|过世)`),
  ],
  [
    'tired',
    feeling(
      '累 疲惫 身心俱疲 精疲力尽 没劲 提不起劲 不想动 烦 烦躁 压力(?:很|好|太|特别|非常)?大',
      `(?:${BEGINNING}|^${BEFORE}*${WORK}|了.{1,5}?)`,
    ),
  ],
];

/** Whoever says this means it, whatever else stands there. */
const GRAVE = [
  feeling('活不下去? 想去?死 死了算 消失就好 能消失就好 想消失'),
  new RegExp(
    anyOf(`[该想要]去死(?!皮) 不想(?:再|继续)?活(?!动|跃) (?<!生)不如死 死了[就才]?解脱 想过?自杀 自杀的(?:念头|想法) 轻生的(?:念头|想法) 一死了之 一了百了 遗书都?写 写.?遗书 活下去的(?:勇气|意义|理由)
      活着(?:真的?|好|太|很|这么|有|没有?|任何|什么|就|是|个)*(?:累|苦|痛苦|意[思义]|累赘) 结束(?:我|自己)?的?生命 [伤割弄][害伤]了?自己 [割划]了?(?:手|自己)?腕 [想去]跳楼(?!梯) 想.{0,6}跳下去
      不想再?醒(?:来|过来) 再也不(?:想)?醒 (?:没有我|少我一个|我死了).{0,8}(?:更好|轻松|无所谓)`),
  ),
];

/** Nobody says it at length: longer ones are about something. */
const MAX_CLAUSE = 40;
const QUOTED = /《.*?》|“.*?”|「.*?」|".*?"/g;
const SOMEBODY_ELSE = new RegExp(
  `^${BEFORE}*(?:[他她它你]|(?:我(?:的|们|家)?)?(?:[妈爸哥姐弟妹]|爷爷|奶奶|外[公婆]|老[公婆板师]|儿子|女儿|孩子|宝宝|娃|[男女室队朋][朋友]|朋友|闺蜜|同[事学]|领导|客户|学生|邻居|[小大]?[猫狗]|主角))`,
);
const GONE = /去世|过世|走了|不在了|离开|没了/;
/** "朋友分手了，很难过" tells of the friend, "外婆走了，好难过" of who says it. */
const EXCLAIMED = /(?:^|了)(?:真的|真是|我)*[好太真]|死(?:我|了)+$/;
const NOT_NOW = /如果|要是|假如|万一|以前|之前|小时候|当时|那时|[去前]年|上个?(?:月|周|星期|礼拜|学期)/;
const LIGHT =
  /哈哈|嘿嘿|(?<![不没]|强颜欢)(?:笑|开心|快乐|高兴|喜欢(?!的|[他她])|过瘾|值得|爽|舒服|好玩|感动|激动)(?!不[起出])|加油|没事了|好多了|现在好了|[🤣😂😆]/u;
const ABOUT_WORDS = /润色|翻译|造句|单词|[歌台个]词|成语/;

/** What the user says of themselves, not of others. */
function ownClauses(text: string): string[] {
  const clauses = text
    .replace(QUOTED, '某')
    .split(/[，,。.！!？?；;：:、…~～\s]+/)
    .filter((clause) => clause && clause.length <= MAX_CLAUSE);
  let isOfOthers = false;
  return clauses.filter((clause) => {
    const isOther = SOMEBODY_ELSE.test(clause) && !GONE.test(clause);
    const isMine = clause.replace(SOMEBODY_ELSE, '').includes('我');
    isOfOthers = !isMine && (isOfOthers || isOther);
    return !isOfOthers || (!isOther && EXCLAIMED.test(clause));
  });
}

/** The low mood of who writes this. In doubt null: it is told to the model, which reads the message itself, too. */
export function lowMoodIn(message: string): LowMood | null {
  const userText = withoutQuotes(message);
  const clauses = ownClauses(userText);
  const says = (words: RegExp): boolean => clauses.some((clause) => words.test(clause));
  if (GRAVE.some(says)) return 'distress';
  if (LIGHT.test(userText) || ABOUT_WORDS.test(userText)) return null;
  // "昨天好累，今天满血复活"
  const isOver = (clause: string): boolean => NOT_NOW.test(clause) || (/昨/.test(clause) && /今/.test(userText));
  const now = clauses.filter((clause) => !isOver(clause));
  return FEELINGS.find(([, words]) => now.some((clause) => words.test(clause)))?.[0] ?? null;
}
