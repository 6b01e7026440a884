// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import type { DataArea } from '../../../../shell/store/shared/records';
import { ACTION_TEXTS } from '../../../actions/page/kinds';
import { QUICK_COMMANDS } from '../../../conversation/shared/quick-commands';
import { actionRules } from '../prompt/action-rules';
import { DIRECT_ANSWER_RULES } from '../prompt/answer-rules';
import { type ReadStore, UserRecords } from '../user-records';
import { dataDigest } from './digest';

const NOW = new Date('2026-03-07T21:05:00');
const AREAS: DataArea[] = [
  'diary',
  'tasks',
  'finance',
  'study',
  'stickynotes',
  'weather',
  'workspace',
  'challenge',
  'exercise',
  'lifesim',
];
const daysAgo = (days: number): number => NOW.getTime() - days * 86_400_000;

const task = (text: string, fields: object = {}): object => ({ text, completed: false, dueDate: null, ...fields });
const expense = (amount: number, category: string, date: string, note = ''): object => ({
  type: 'expense',
  amount,
  category,
  date,
  note,
});

const DATA = {
  userName: '小林',
  userProfile: '在学吉他',
  userData: {
    mbti: 'INFP',
    occupation: '剪辑师',
    birthday: '3-7',
    chronotype: 'night',
    comfortStyle: 'listen',
    avoidTopics: '体重',
  },
  aiUserProfile: '一个对自己要求很高的人。',
  aiMemories: [
    { type: 'achievement', content: '第一次跑完十公里', importance: 3, created_at: daysAgo(40) },
    { type: 'happy_moment', content: '收到手写信', valence: 'positive', importance: 1, created_at: daysAgo(8) },
    { type: 'fact', content: '养了一只猫', importance: 5, created_at: 0 },
  ],
  aiEmotionLog: [
    { ts: daysAgo(8), signal: 'sad' },
    { ts: daysAgo(2), signal: 'tired' },
    { ts: daysAgo(1), signal: 'anxious' },
    { ts: daysAgo(0), signal: 'tired' },
  ],
  checkInData: { '2026-03-04': true, '2026-03-06': 'repaired', '2026-03-07': true },
  moodRecords: [
    { date: '2026-03-06', mood: 'calm' },
    { date: '2026-03-07', mood: 'happy' },
  ],
  challengeInstances: [
    { id: 'c-old', definitionId: 'self-drive-50', status: 'abandoned' },
    { id: 'c-1', definitionId: 'self-drive-50', status: 'active' },
  ],
  challengeActiveInstanceId: 'c-1',
  challengeProgress: { 'c-1': { '2026-03-07': { 'wake-up': true, plan: false, _archived: false } } },
  userAchievements: [{ definitionId: 'gone' }],
  bodyStats: {
    heightCm: 170,
    records: [
      { date: '2026-03-01', weight: 65.5, bodyFat: 22.1, muscle: null, waist: 80 },
      { date: '2026-03-02', weight: null, bodyFat: null, muscle: null, waist: null, note: '没称' },
    ],
  },
  lifeSimStats: { wisdom: { level: 2, exp: 7 } },
  lifeSimEvents: [
    { timestamp: '2026-03-07T02:00:00.000Z', actionType: 'diary', attribute: 'wisdom', value: 1, valid: true },
    { timestamp: '2026-03-07T03:00:00.000Z', actionType: 'mood', attribute: 'composure', value: 1, valid: false },
  ],
  lifeSimMilestones: [{ title: '写下第一篇日记' }],
  budgets: { '2026-03': 100 },
  diaries: [
    { id: 'petdiary_1', date: '2026-03-07', content: '🐾 今天主人摸了我' },
    { id: 'aidiary_1', ai: true, date: '2026-03-07', content: '剪完了片子\n\n很累' },
    { id: 'diary_1', date: '2026-03-05', content: '长'.repeat(201) },
  ],
  tasks: [
    task('交房租', { dueDate: '2026-03-01', priority: 'high' }),
    task('买琴弦', { dueDate: '2026-03-07' }),
    task('已经做完的', { completed: true, dueDate: '2026-03-01' }),
  ],
  studyGoals: [
    { title: '吉他和弦', completed: 3, total: 12, unit: '个' },
    { title: '读完的书', completed: 5, total: 5, unit: '本' },
  ],
  transactions: [
    expense(30, '餐饮', '2026-03-07', '午饭'),
    expense(90, '购物', '2026-03-02'),
    { type: 'income', amount: 500, date: '2026-03-01', note: '' },
    expense(999, '购物', '2026-02-28'),
  ],
  stickynotes: [
    { title: '', content: '一行\n两行', folderId: 'gone' },
    { title: '歌单', content: '', folderId: 'folder_1' },
  ],
  stickyFolders: [{ id: 'folder_1', name: '音乐' }],
  weatherCache: {
    ts: NOW.getTime(),
    data: { desc: '小雨', temp: 12, humidity: 80, city: '杭州', forecast: [], hourly: [] },
  },
  workModeProjects: [{ name: '毕业片', nodes: [{ title: '开场', content: '雨夜' }, { title: '' }] }],
};

function digest(message: string, permissions: DataArea[] = AREAS, data: object = DATA): string {
  const read = ((key: string) => (data as Record<string, unknown>)[key]) as ReadStore;
  return dataDigest(new UserRecords(read, NOW, permissions), message, 'ai');
}

test('a message about everything gets every section in its form', () => {
  const message = '累。今天的任务、消费分析、学习、便利贴、成长力和思维链都看看';
  expect(digest(message)).toBe(`【当前页面】Lorwen
【用户基础资料】称呼：小林；MBTI：INFP；职业：剪辑师；简介：在学吉他；生日：3月7日；作息：夜猫子（深夜活跃，深夜聊天很正常）
【与用户相处守则（用户亲自设定，优先级高于你自己的习惯）】情绪低落时：安静倾听和陪伴，不要讲道理、不要给建议，除非用户主动要；雷区话题（不要主动提起；用户自己提起时温和跟随，不说教）：体重
【今天很特别】今天是用户的生日！回复时记得送上真诚的生日祝福，别只顾着答问题。
【记忆银行】
用户综合画像（内部参考，用来调整语气、预期和引导方向；不要主动说“根据画像/记忆银行”）：
一个对自己要求很高的人。
  [快乐·1周前] 收到手写信
  [成就·1个月前] 第一次跑完十公里
  [fact] 养了一只猫
近7天情绪记录：tired 2次、anxious 1次（⚠️ 最近连续低落）
【签到】累计 3 天，连续 2 天，今日已签到，今日心情：happy
  近期心情：calm→happy
【挑战与成就】
进行中：50 天自驱力挑战（累计 0 天 / 最长连续 0 天）
今日进度：1/5 项完成
任务清单（id:name:已完成？）：
- wake-up:8 点前起床:是
- plan:早起后安排今日日程:否
- exercise:运动 1 小时:否
- read:看 10 页书:否
- learn:学习新技能 1 小时:否
【身体数据】
身高：170 cm
2026-03-01：体重 65.5kg · 体脂率 22.1% · 腰围 80cm · BMI 22.7
【人生养成】
成长力：41（连续活跃 1 天，近7天行为类型 1 种）
五维属性（等级 经验/升级所需）：
- 力量：Lv.1（0/10）
- 智慧：Lv.2（7/20）
- 阅历：Lv.1（0/10）
- 财富：Lv.1（0/10）
- 从容：Lv.1（0/10）
最近成长事件（最多5条）：
- 2026-03-07 10:00 diary → 智慧 +1
最近里程碑：写下第一篇日记
【预算】本月预算 ¥100.00
【近期日记】
2026-03-07（AI 代记）：剪完了片子 很累
2026-03-05：${'长'.repeat(200)}…
【任务】未完成 2 条
  今天完成 0 条
  逾期（1 条）：「交房租」（截止2026-03-01）
  今日：「买琴弦」
  高优先级：「交房租」
【你的成长】打卡累计 3 天，已完成学习目标 1 个，累计完成任务 1 条
【记账·本月分析】
总收入 ¥500.00 / 总支出 ¥120.00 / 结余 ¥380.00
预算 ¥100.00，已用 ¥120.00，余额 -¥20.00（已超支 ¥20.00）
支出分类（降序）：购物 ¥90.00(75.0%)、餐饮 ¥30.00(25.0%)
收入分类：其他 ¥500.00
大额支出 Top 2：
  1. ¥90.00 购物｜无备注（2026-03-02）
  2. ¥30.00 餐饮｜午饭（2026-03-07）
【记账·今天】
总收入 ¥0.00 / 总支出 ¥30.00 / 结余 -¥30.00
支出分类（降序）：餐饮 ¥30.00(100.0%)
支出明细：
  1. ¥30.00 餐饮｜午饭（2026-03-07）
【学习】进行中 1 个：「吉他和弦」(3/12个)
  已完成 1 个：「读完的书」(5/5本)
【专注】今天 0 轮，共 0 分钟
【便利贴】共 2 条
  · 未分类（1 条）
    - 无标题：一行 两行
  · 音乐（1 条）
    - 歌单
【天气】小雨 12°C，湿度80%，杭州
【思维链项目】
项目「毕业片」（2 个节点）
  节点：「开场」：雨夜，「无标题」`);
});

const headings = (text: string): string => text.match(/^(【[^】]+】|近7天情绪|⚡)/gm)!.join('');

const ALWAYS =
  '【当前页面】【用户基础资料】【与用户相处守则（用户亲自设定，优先级高于你自己的习惯）】【今天很特别】【记忆银行】';
test.each<[string, string, DataArea[], string]>([
  [
    'small talk',
    '在吗',
    AREAS,
    '近7天情绪【签到】【挑战与成就】【身体数据】【近期日记】【任务】【你的成长】【学习】【天气】',
  ],
  ['one task word', '待办有哪些', AREAS, '【签到】【挑战与成就】【身体数据】【任务】【天气】'],
  [
    'the day as a whole',
    '总结一下今天',
    ['tasks', 'diary', 'finance'],
    '【签到】【预算】【近期日记】【任务】【记账·本月分析】【记账·今天】',
  ],
  ['money, in short', '钱包丢了', ['finance'], '【签到】【预算】【记账】'],
  [
    'a low mood beside a task',
    '任务好多，撑不住',
    ['tasks', 'diary'],
    '近7天情绪【签到】【近期日记】【任务】【你的成长】',
  ],
  ['nothing permitted', '累。任务、消费分析、学习、便利贴、成长力、思维链', [], '近7天情绪【签到】【你的成长】'],
])('%s', (_name, message, permissions, sections) => {
  expect(headings(digest(message, permissions))).toBe(ALWAYS + sections);
});

test('three overdue tasks are an insight, as long as the tasks may be read', () => {
  const data = { tasks: [1, 2, 3].map((day) => task(`第${day}件`, { dueDate: `2026-03-0${day}` })) };
  expect(digest('在吗', AREAS, data)).toContain('⚡ 洞察：用户有 3 条逾期任务');
  expect(digest('在吗', ['diary'], data)).not.toContain('逾期');
});

const WEEK = [
  task('交水费', { dueDate: '2026-02-20' }),
  task('吃药', { dueDate: '2026-03-05', time: '21:30', repeat: { type: 'daily', interval: 1 } }),
  task('看牙', { dueDate: '2026-03-08', time: '09:00' }),
  task('爬山', { dueDate: '2026-03-14' }),
  task('体检', { dueDate: '2026-03-15' }),
  task('买菜'),
];

test.each(['明天要做什么', '今天还有什么没做', '这周末有什么安排', '我一会儿该干嘛', '花了多少钱', '晚安'])(
  '"%s" brings along what is to be done, and when',
  (message) => {
    expect(digest(message, ['tasks', 'finance'], { tasks: WEEK })).toContain(`【任务】未完成 6 条
`);
    expect(digest(message, ['tasks', 'finance'], { tasks: WEEK })).toContain(`
  逾期（2 条）：「交水费」（截止2026-02-20）、「吃药」（截止2026-03-05 21:30 每天）
  今日：「吃药」（21:30 每天）
  明天 3月8日 周日：「看牙」（09:00）
  3月14日 周六：「爬山」
  其他（2 条）：「买菜」`);
    expect(digest(message, ['finance'], { tasks: WEEK })).not.toContain('看牙');
  },
);

test.each([
  ['2026-03-06', 16],
  ['2026-03-10', 17],
])('of very many tasks some twenty are told, also beside those of %s', (dueDate, count) => {
  const many = Array.from({ length: 30 }, (_, n) => task(`杂事${n}`, { dueDate }));
  const text = digest('在吗', ['tasks'], { tasks: [...many, ...WEEK] });
  for (const near of ['吃药', '看牙']) expect(text).toContain(near);
  expect(text.match(/杂事/g)).toHaveLength(count);
});

test('a broken record costs only its own section', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const data = { ...DATA, diaries: [{ id: 'diary_1', date: '2026-03-07' }] };
  const text = digest('在吗', AREAS, data);
  expect(text).toContain('【任务】');
  expect(text).not.toMatch(/【近期日记】/);
  expect(warn).toHaveBeenCalledOnce();
  warn.mockRestore();
});

test('with no data at all there is still something to say', () => {
  expect(digest('今天的任务、消费分析、学习、便利贴、思维链', AREAS, {})).toBe(`【当前页面】Lorwen
【签到】累计 0 天，连续 0 天，今日⚠️ 未签到
【近期日记】还没有日记
【任务】未完成 0 条
  今天完成 0 条
【记账·本月分析】
总收入 ¥0.00 / 总支出 ¥0.00 / 结余 ¥0.00
预算：未设置
【记账·今天】
总收入 ¥0.00 / 总支出 ¥0.00 / 结余 ¥0.00
【学习】还没有学习目标
【专注】今天 0 轮，共 0 分钟`);
});

/** A year that is a minute old, on a Friday. */
const NEW_YEAR = new Date('2027-01-01T00:01:00');
const at = (time: string): number => new Date(time).getTime();
const YEAR_END = {
  diaries: [1, 2, 3, 4].map((n) => ({ id: `diary_${n}`, date: '2026-12-31', content: `第${n}篇` })),
  tasks: [
    task('背单词', { completed: true, completedAt: at('2026-12-31T20:00') }),
    task('浇花', { completed: true, completedAt: at('2026-12-28T08:00') }),
    task('上周日的', { completed: true, completedAt: at('2026-12-27T23:59') }),
    task('交房租', { dueDate: '2027-01-31' }),
    task('看牙'),
  ],
  transactions: [
    expense(31, '餐饮', '2026-12-31', '火锅'),
    expense(9, '餐饮', '2026-12-28', '早饭'),
    expense(80, '交通', '2026-12-27'),
    expense(999, '交通', '2026-01-01'),
  ],
  pomodoroHistory: [
    { minutes: 25, endedAt: at('2026-12-30T10:00') },
    { minutes: 10, endedAt: at('2026-12-30T11:00') },
  ],
  studyGoals: [
    { title: '吉他', completed: 3, total: 12, unit: '首', deadline: '2027-02-01' },
    { title: '读书', completed: 5, total: 5, unit: '本', deadline: null },
  ],
};

test.each<[string, Date, string[]]>([
  [
    'daily-summary',
    new Date('2026-12-31T23:50'),
    ['第4篇', '今天完成 1 条：「背单词」\n', '【记账·今天】\n总收入 ¥0.00 / 总支出 ¥31.00', '1. ¥31.00 餐饮｜火锅'],
  ],
  ['daily-summary', NEW_YEAR, ['今天完成 0 条\n', '【记账·今天】\n总收入 ¥0.00 / 总支出 ¥0.00', '未完成 2 条']],
  [
    'weekly-review',
    NEW_YEAR,
    [
      '本周完成 2 条：「背单词」、「浇花」\n',
      '其他（2 条）：「交房租」（截止2027-01-31）、「看牙」',
      '【记账·本周】\n总收入 ¥0.00 / 总支出 ¥40.00',
      '【专注】本周 1 轮，共 25 分钟',
      '「吉他」(3/12首，截止2027-02-01)',
    ],
  ],
  ['study-progress', NEW_YEAR, ['「吉他」(3/12首，截止2027-02-01)', '已完成 1 个：「读书」(5/5本)']],
  ['anomaly-detect', NEW_YEAR, ['餐饮：2 笔，平均每笔 ¥20.00', '交通：1 笔，平均每笔 ¥80.00', '本月没有比同类平均']],
  [
    'anomaly-detect',
    new Date('2026-12-31T20:00'),
    ['本月比同类平均高出 50% 以上的有 1 笔：\n  1. ¥31.00 餐饮｜火锅（2026-12-31）'],
  ],
  ['上个月花了多少', NEW_YEAR, ['【记账·上个月】\n总收入 ¥0.00 / 总支出 ¥120.00']],
  ['总结一下上周', NEW_YEAR, ['上周完成 1 条：「上周日的」\n', '【记账·上周】\n总收入 ¥0.00 / 总支出 ¥80.00']],
  ['昨天都做了什么', NEW_YEAR, ['第4篇', '昨天完成 1 条：「背单词」']],
  [
    '回顾一下这个月',
    new Date('2026-12-31T20:00'),
    ['本月完成 3 条：', '总支出 ¥120.00', '【专注】本月 1 轮，共 25 分钟', '【学习】'],
  ],
])('"%s" brings its own figures along (%s)', (message, now, figures) => {
  const read = ((key: string) => (YEAR_END as Record<string, unknown>)[key]) as ReadStore;
  const text = dataDigest(new UserRecords(read, now, AREAS), QUICK_COMMANDS[message] ?? message, 'ai');
  for (const figure of figures) expect(text).toContain(figure);
});

test('of a hundred bills the largest are told, and how many more there are', () => {
  const transactions = Array.from({ length: 100 }, (_, i) => expense(i + 1, '餐饮', '2026-03-07'));
  const text = digest('今天花了多少', ['finance'], { transactions });
  expect(text).toContain('【记账·今天】\n总收入 ¥0.00 / 总支出 ¥5050.00');
  expect(text).toContain('30. ¥71.00 餐饮｜无备注（2026-03-07）\n  …还有 70 笔更小的');
});

test('the rules name headings that the digest really has', () => {
  const everything = digest('今天的任务、消费分析、学习、便利贴、成长力和思维链') + digest('钱');
  const named = (DIRECT_ANSWER_RULES + actionRules(ACTION_TEXTS.records))
    .match(/(?<=[看从里]|照抄)(【[^】]+】)+/g)!
    .join('');
  expect(named.match(/【[^】]+】/g)).toHaveLength(9);
  for (const heading of named.match(/【[^】]+】/g)!) expect(everything).toContain(heading);
});

test('weather from yesterday is told as such', () => {
  const weatherCache = { ...DATA.weatherCache, ts: NOW.getTime() - 86_400_000 };
  expect(digest('你好', ['weather'], { weatherCache })).toContain(
    '【天气】小雨 12°C，湿度80%，杭州，更新于 昨天 21:05',
  );
});
