/*
 * Turns the user's records into the prompt for the daily fortune. `buildContext` reads, filters
 * and shortens them and settles a level: 'records', 'profile' or 'new'. `buildPrompt` picks by
 * that level which lines speak of the user and puts the fixed answer format behind them. The level
 * also travels into the stored entry, where the dialog uses it to name the source.
 */
import { cutText, trimmed } from '../../../base/data/shared/text';
import type { UserRecords } from '../../../chat/context/shared/user-records';
import type { Day, FortuneEntry, KnowledgeCard } from '../../../shell/store/shared/records';
import { ageOn } from '../../calendar/shared/birthday';
import { focusStats } from '../../focus/shared/focus-stats';
import type { SignInfo } from './signs';

/** What the model is told of the user. */
interface StudyContext {
  level: FortuneEntry['level'];
  goals: string[];
  tasks: string[];
  reviewCards: string[];
  recentCards: string[];
  books: string[];
  /**
   * Minutes of focus over the last seven days, all added up.
   */
  pomoMinutes7: number;
  profile: { mbti: string; occupation: string; chronotype: string; bio: string; age: number };
}

const MAX_TASK = 30;
const MAX_TITLE = 24;
const MAX_BIO = 80;
/**
 * Cards below this mastery are offered for review.
 */
const WEAK_MASTERY = 50;

/** Cards of the phone may have none. */
const titles = (items: readonly { title?: string }[], count: number): string[] =>
  items
    .slice(0, count)
    .map(({ title }) => cutText(trimmed(title), MAX_TITLE))
    .filter(Boolean);

/**
 * A card without a mastery counts as 100 and so is not weak. The least known come first; `filter`
 * has made a new array, so sorting leaves the stored order alone.
 */
const weakest = (cards: readonly KnowledgeCard[]): KnowledgeCard[] =>
  cards
    .filter(({ title, status, mastery }) => title && status !== 'mastered' && Number(mastery ?? 100) < WEAK_MASTERY)
    .sort((a, b) => Number(a.mastery) - Number(b.mastery));

/** Only of what the user lets the AI read. */
export function buildContext(records: UserRecords): StudyContext {
  const { user, now } = records;
  // An area that is not allowed gives an empty list, so everything below works the same without
  // permission.
  const list = <K extends Parameters<UserRecords['list']>[0]>(area: 'tasks' | 'study', key: K) =>
    records.allows(area) ? records.list(key) : [];
  // Written as "not reached" because a comparison with a missing total is false, and so a goal
  // without a total stays in. With one it reads like '读完《三体》（1/3）'.
  const goals = list('study', 'studyGoals')
    .filter(({ title, completed, total }) => title && !(completed >= total))
    .slice(0, 3)
    .map(({ title, completed, total, unit }) =>
      total ? `${title}（${completed || 0}/${total}${unit ?? ''}）` : title,
    );
  // Filtered before the cut to five, so finished tasks take no places.
  const tasks = list('tasks', 'tasks')
    .filter(({ text, completed }) => text && !completed)
    .slice(0, 5)
    .map(({ text }) => cutText(text, MAX_TASK));
  const cards = list('study', 'knowledgeCards');
  const reading = list('study', 'mediaCollection').filter(({ status }) => status === 'doing');
  const { last7 } = focusStats(list('study', 'pomodoroHistory'), now.getTime());
  // These lists decide the level. The focus minutes stand apart: someone with focus time and
  // nothing else does not reach 'records'.
  const known = {
    goals,
    tasks,
    reviewCards: titles(weakest(cards), 2),
    recentCards: titles(cards, 3),
    books: titles(reading, 3),
  };
  // Does not go through `list`, so with neither area allowed the level can still be 'profile'.
  const profile = {
    mbti: trimmed(user.mbti),
    occupation: trimmed(user.occupation),
    chronotype: trimmed(user.chronotype),
    bio: cutText(trimmed(records.read('userProfile')), MAX_BIO),
    age: ageOn(now, user.birthYear, user.birthday),
  };
  const hasRecords = Object.values(known).some((items) => items.length > 0);
  // The first that holds wins. Empty texts and an age of 0 do not count as a profile.
  const level = hasRecords ? 'records' : Object.values(profile).some(Boolean) ? 'profile' : 'new';
  return { level, ...known, pomoMinutes7: last7.reduce((sum, { minutes }) => sum + minutes, 0), profile };
}

function recordLines({ goals, reviewCards, recentCards, books, tasks, pomoMinutes7 }: StudyContext): string[] {
  // In the order in which the model reads them; empty lists are left out below. The recent cards
  // step in when none is due for review, so the two kinds do not stand side by side.
  const lines: [string, string[]][] = [
    ['学习目标', goals],
    ['掌握得还不牢、该复习的知识卡', reviewCards],
    ['最近的知识卡', reviewCards.length > 0 ? [] : recentCards],
    ['正在看的书和影视', books],
    ['待办', tasks],
  ];
  return [
    '下面是用户最近真实的学习记录。只能引用列出来的名称，不许编造记录：',
    ...lines.filter(([, items]) => items.length > 0).map(([name, items]) => `- ${name}：${items.join('、')}`),
    `- 最近 7 天专注：${pomoMinutes7} 分钟`,
    '宜做的事和学习建议里，至少有两条要点名提到这些记录。',
  ];
}

function profileLines({ profile: { age, mbti, occupation, bio } }: StudyContext): string[] {
  // Missing facts are empty or 0 here and fall out before joining.
  const facts = [age && `大约 ${age} 岁`, mbti && `MBTI 是 ${mbti}`, occupation, bio && `自我介绍：${bio}`];
  return [
    `用户还没有学习记录。关于他：${facts.filter(Boolean).join('，') || '资料很少'}。`,
    '学习建议里推荐 2 到 3 本真实存在的经典书，写明作者，要适合他的年龄和性格；拿不准就选最广为人知的，年龄不明就按自学的成年人来选。',
  ];
}

const NEW_LINES = [
  '这是一位刚来的新用户，还没有任何记录。宜和不宜照常写，学习建议随意挑一两件轻松、没有压力的小事，语气活泼些。',
];

/**
 * Tied to `normalizeFortune`, which reads these very keys and finds aspects by the start of their
 * name or by place. Renaming or reordering here needs the same in the pools. Star range, list
 * lengths and the ban on discouraging study are enforced there too, since a model may ignore them.
 */
const SHAPE = `只输出一个 JSON 对象，不要代码块标记，也不要别的话：
{
  "overall": "60 到 100 字，两三句，积极有画面感，最后一句鼓励他动手做点什么",
  "yi": ["今天宜做的事，共 3 条，每条不超过 12 字"],
  "ji": ["今天不宜的事，共 2 条，每条不超过 12 字"],
  "aspects": [
    {"name": "学业运", "stars": 4, "note": "10 到 18 字"},
    {"name": "专注力", "stars": 4, "note": "10 到 18 字"},
    {"name": "心情", "stars": 4, "note": "10 到 18 字"},
    {"name": "人际", "stars": 4, "note": "10 到 18 字"}
  ],
  "studyHeadline": "今天的学习主题，不超过 14 字",
  "studyTips": ["2 到 3 条具体建议，每条 40 到 80 字，先说做什么，再说为什么适合他今天做"]
}

必须遵守：
1. 措辞积极，落到具体的行动上。
2. 不宜的事只写生活里温和的小事，绝不劝人别学习、别读书、别专注、别用功。
3. 星数只能是 3、4 或 5，四项的顺序不变。
4. 全部用中文。`;

export function buildPrompt(date: Day, { name, range }: SignInfo, context: StudyContext): string {
  // All three are called with the context; for 'new' it goes unused.
  const about = { records: recordLines, profile: profileLines, new: () => NEW_LINES }[context.level](context);
  return [
    '你为Lorwen应用写每日运势。它是消遣和积极的提醒，不是占卜。',
    `星座：${name}（${range}），日期：${date}。可以带一点这个星座的性格，但不要负面的刻板印象。`,
    '',
    ...about,
    '',
    SHAPE,
  ].join('\n');
}
