/*
 * Runs the whole digest on made-up records at a fixed moment and checks the text that the model
 * would get. Most tests go through one helper that wraps a plain object as the store, so a test
 * states just the messages, the permissions, the data or the time it cares about. The large shared
 * data set is tied to that moment: its days are chosen to fall today, this week, last month or a
 * year ago. Later tests replace it with small sets that bring out one rule, such as cutting,
 * grouping, hiding logins or surviving a broken record.
 */
import { expect, test, vi } from 'vitest';
import type { DataArea } from '../../../../shell/store/shared/records';
import { QUICK_COMMANDS } from '../../../conversation/shared/quick-commands';
import { type ReadStore, UserRecords } from '../user-records';
import { areaRules, dataDigest } from './digest';

/** A Thursday. */
const NOW = new Date('2026-06-18T21:05:00');
/**
 * The permissions the helper grants by default; tests of switched-off data filter this list.
 */
const ALL: DataArea[] = [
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
/**
 * A string with a time but no zone is read as local time, a bare date as midnight UTC. Where the
 * local day matters, give the time too, as done does.
 */
const at = (time: string): number => new Date(time).getTime();

/**
 * fields is spread last, so it can override the open state and the empty due date.
 */
const task = (text: string, fields: object = {}): object => ({ text, completed: false, dueDate: null, ...fields });
/**
 * Done at 20:00, which is before NOW at 21:05, so a task done on 18 June lies in the past.
 */
const done = (text: string, day: string): object => task(text, { completed: true, completedAt: at(`${day}T20:00`) });
const bill = (date: string, amount: number, category: string, note = '', type = 'expense'): object => ({
  type,
  amount,
  category,
  date,
  note,
});
/**
 * The id is made from the date, so two entries for the same day share one.
 */
const diary = (date: string, content: string, fields: object = {}): object => ({
  id: `diary_${date}`,
  date,
  content,
  ...fields,
});

/** A student in June, with exams ahead. */
const DATA = {
  userName: '小夏',
  userData: { mbti: 'INFP', birthday: '6-18' },
  aiMemories: [{ type: 'person', content: '妹妹叫小满，在读初二', importance: 1, created_at: at('2026-05-01') }],
  checkInData: { '2026-06-15': true, '2026-06-17': true, '2026-06-18': true },
  moodRecords: [
    { date: '2026-03-02', mood: 'angry' },
    { date: '2026-06-17', mood: 'anxious' },
    { date: '2026-06-18', mood: 'happy' },
  ],
  diaries: [
    diary('2026-06-18', '高数考完了，最后一道大题没写完'),
    { id: 'petdiary_1', date: '2026-06-18', content: '🐾 今天主人摸了我' },
    diary('2026-06-10', '和室友去了后山看萤火虫', { ai: true }),
    diary('2026-06-02', '图书馆的空调坏了'),
    diary('2026-04-05', '回老家扫墓，外婆给我装了一罐腌萝卜'),
    diary('2025-06-20', '第一次拿到奖学金，请大家喝了汽水'),
  ],
  tasks: [
    task('还实验室钥匙', { dueDate: '2026-06-16' }),
    task('交英语论文', { dueDate: '2026-06-18', time: '23:00' }),
    task('给绿萝换盆', { dueDate: '2026-06-20', repeat: { type: 'monthly', interval: 3 } }),
    task('办护照', { dueDate: '2026-08-03' }),
    task('学骑车'),
    done('背单词', '2026-06-18'),
    done('背单词', '2026-06-17'),
    done('背单词', '2026-05-20'),
    done('修眼镜', '2026-05-12'),
  ],
  transactions: [
    bill('2026-06-18', 12, '餐饮', '食堂'),
    bill('2026-06-12', 268, '购物', '蓝牙键盘'),
    bill('2026-06-08', 12, '餐饮', '食堂'),
    bill('2026-06-01', 1500, '生活费', '', 'income'),
    bill('2026-05-21', 45, '娱乐', '密室逃脱'),
    bill('2026-04-05', 173.5, '交通', '高铁回家'),
    bill('2025-06-19', 60, '餐饮', '汽水'),
  ],
  budgets: { '2026-07': 900, '2026-06': 1200, '2026-05': 1000 },
  studyGoals: [
    { title: '六级真题', completed: 7, total: 20, unit: '套', dailyTarget: 1, deadline: '2026-07-10', progressLog: [] },
    { title: '线性代数', completed: 5, total: 5, unit: '章', progressLog: [] },
  ],
  pomodoroHistory: [{ minutes: 25, endedAt: at('2026-06-17T10:00') }],
  bodyStats: {
    heightCm: 170,
    goals: { targetWeight: 58 },
    records: [
      { date: '2026-03-01', weight: 65.5, bodyFat: 22.1, waist: 80 },
      { date: '2026-06-15', weight: 62, note: '跑完步称的' },
    ],
  },
  weeklyTrainingPlan: { days: [[], [], [], [], [{ id: 'p', text: '跳绳' }], [], []] },
  challengeInstances: [
    { id: 'c-0', definitionId: 'self-drive-50', status: 'deleted', startDate: '2026-01-01' },
    { id: 'c-2', definitionId: 'self-drive-50', status: 'abandoned', startDate: '2026-02-01' },
    { id: 'c-1', definitionId: 'self-drive-50', status: 'active', startDate: '2026-06-10' },
  ],
  challengeActiveInstanceId: 'c-1',
  challengeProgress: { 'c-1': { '2026-06-18': { 'wake-up': true, plan: false } } },
  userAchievements: [{ definitionId: 'gone' }],
  lifeSimEvents: [
    {
      id: 'e',
      sourceId: '2026-06',
      actionType: 'monthly-positive',
      attribute: 'wealth',
      value: 5,
      valid: true,
      timestamp: '2026-06-17T10:00:00Z',
      metadata: {},
    },
  ],
  lifeSimStats: { wisdom: { level: 2, exp: 7 } },
  lifeSimMilestones: [{ title: '写下第一篇日记' }],
  stickyFolders: [{ id: 'folder_1', name: '宿舍' }],
  stickynotes: [
    { title: '门锁', content: '密码 4471#，换电池找王阿姨', folderId: 'folder_1' },
    { title: '', content: '毕业以后想去一趟冰岛', folderId: 'gone' },
  ],
  weatherCache: {
    ts: NOW.getTime(),
    data: {
      desc: '小雨',
      temp: 24,
      humidity: 80,
      city: '武汉',
      forecast: [{ date: '2026-06-20', desc: '晴', min: 23, max: 33 }],
      hourly: [],
    },
  },
  workModeProjects: [{ name: '毕业片', nodes: [{ title: '开场', content: '雨夜，一把伞' }, { title: '' }] }],
  petState: { name: '豆包', lastPetLevel: 3, coins: 20 },
  petGacha: { count: 2 },
};

/**
 * Messages go in newest first, as the digest expects. A key that data lacks reads as undefined,
 * like a store without that record, so data = {} stands for a user with nothing saved.
 */
function digest(messages: string | string[], permissions = ALL, data: object = DATA, now = NOW): string {
  const read = ((key: string) => (data as Record<string, unknown>)[key]) as ReadStore;
  const said = { messages: [messages].flat(), signal: 'neutral' as const, route: 'ai' };
  return dataDigest(new UserRecords(read, now, permissions), said);
}

/** What a good answer needs: each in a line of its own, which names the day or the month that it is of. */
test.each<[said: string | string[], ...facts: RegExp[]]>([
  ['这月还能花多少啊', /^6月支出 ¥292（3 笔）：购物 ¥268、餐饮 ¥24；.*；预算 ¥1200，还剩 ¥908$/],
  [['这个月花了多少', '那上个月呢'], /^5月支出 ¥45（1 笔）：娱乐 ¥45；/, /^5月完成了 2 条：.*「修眼镜」（5月12日）/],
  [['6月的钱都花哪了', '为啥这么多'], /^6月的支出：蓝牙键盘 ¥268（6月12日）/],
  ['食堂这个月吃了几顿', /^支出「食堂」：6月18日 ¥12、6月8日 ¥12$/],
  ['清明那会儿回家的票多少钱', /^支出「高铁回家」：4月5日 ¥173.50$/, /^4月5日 周日日记：回老家扫墓/],
  [
    '去年这时候我在干嘛呢',
    /^2025年6月20日 周五日记：第一次拿到奖学金/,
    /^2025年6月11日到2025年6月25日支出 ¥60（1 笔）/,
  ],
  ['昨天专注了多久', /^番茄钟专注：.*昨天 1 轮 25 分钟/],
  ['钥匙还了没', /^逾期 1 条：「还实验室钥匙」（6月16日）/],
  ['帮我写个周报', /^本周完成了 2 条：/, /^本周支出 ¥12（1 笔）/],
  ['后天有啥事', /^后天要做的 1 条：「给绿萝换盆」/, /^预报：6月20日 周六 晴/],
  ['眼镜修好了吗', /^任务「修眼镜」，完成于 5月12日$/],
  ['八月要办啥', /^8月要做的 1 条：「办护照」（8月3日）/],
  ['九月要办啥', /^9月要做的 1 条：「给绿萝换盆」（9月20日/],
  ['下个月预算多少', /^7月预算 ¥900$/],
  ['我上回发火是哪天', /愤怒 0 天（上次 3月2日）/],
  ['哪天忘签到了', /漏签 1 天：6月16日/],
  ['瘦了没', /^6月15日 量的：体重 62kg（3月1日 65.5）/, /目标体重 58kg/],
  ['门锁密码多少来着', /^便利贴「门锁」（宿舍）：密码 4471#/],
  ['毕业片开场怎么拍', /^思维链项目 毕业片：开场（雨夜，一把伞）/],
  ['我妹叫啥', /妹妹叫小满/],
  ['> 提到了萤火虫\n\n这是在哪', /^6月10日 周三日记（Lorwen代记）：和室友去了后山看萤火虫$/],
  ['以前那个挑战坚持了几天', /^以前的挑战：2月1日开始的50 天自驱力挑战做满 0 天$/],
  ['明天练什么', /周五 跳绳/, /^明天 6月19日 周五黄历：/],
  ['明年清明放假吗', /前后的节假日：清明节 2027年4月3日 周六起 3 天/],
  ['端午放几天假', /端午节 6月19日 周五起 3 天/],
  ['你叫什么呀', /给你取的名字：豆包；等级 3 级/],
])('"%s" brings along what its answer needs', (said, ...facts) => {
  // The table lists messages in the order they were said, so they are turned round here. flat()
  // makes a new array first, which keeps reverse() from changing the table.
  const lines = digest([said].flat().reverse()).split('\n');
  // Exactly one line must match, so a fact that is missing fails, and so does one that is told
  // twice.
  for (const fact of facts) expect(lines.filter((line) => fact.test(line))).toHaveLength(1);
});

// Each quick command needs an entry in figures. A new one without an entry makes the loop throw on
// undefined, so the test fails until its figures are added.
test.each(Object.entries(QUICK_COMMANDS))('the button "%s" has its figures', (name, said) => {
  // The sums follow from DATA: June has 268 + 12 + 12 = 292 in 3 bills, of which 24 for food. The
  // week starts on Monday 15 June, so it holds two of the three times 背单词 was done.
  const figures = {
    'daily-summary': ['今天支出 ¥12（1 笔）', '今天完成了 1 条：「背单词」', '高数考完了'],
    'weekly-review': ['本周支出 ¥12（1 笔）', '本周完成了 2 条：「背单词」 2 次', '「六级真题」7/20套'],
    'finance-overview': ['6月支出 ¥292（3 笔）：购物 ¥268、餐饮 ¥24；收入 ¥1500'],
    'study-progress': ['「六级真题」7/20套 每天 1套 7月10日截止', '已完成的目标 1 个：「线性代数」'],
    'anomaly-detect': ['6月比同类平均贵一半以上的没有'],
  }[name]!;
  for (const figure of figures) expect(digest(said)).toContain(figure);
});

/** A word that only the records of this area hold. */
const OWN_WORDS: Partial<Record<DataArea, RegExp>> = {
  diary: /萤火虫|奖学金/,
  tasks: /绿萝|逾期/,
  finance: /键盘|预算 ¥|结余/,
  study: /六级|番茄钟/,
  stickynotes: /4471|冰岛/,
  workspace: /毕业片|雨夜/,
  challenge: /wake-up/,
  exercise: /跳绳|62/,
  lifesim: /Lv\.|里程碑/,
};
/**
 * Names something from each area in OWN_WORDS and asks about two periods as well, so that an area
 * has many ways to let its words through.
 */
const ABOUT_ALL = '萤火虫、绿萝、键盘、六级、门锁、冰岛、毕业片、跳绳、里程碑，这个月和今年的都说说';

test.each(Object.entries(OWN_WORDS) as [DataArea, RegExp][])(
  'of %s nothing goes along once it is switched off, but that it is',
  (area, words) => {
    // Spreading turns a failed match, which is null, into an empty object, so the next line
    // reports a plain failed expectation. That check comes first because the absence tested below
    // proves nothing unless the words are there with everything switched on.
    const titles = { ...digest(ABOUT_ALL).match(words) };
    expect(titles[0]).toBeDefined();
    const text = digest(
      ABOUT_ALL,
      ALL.filter((other) => other !== area),
    );
    expect(text).not.toMatch(words);
    // [^、]+ allows one title alone, since several would be joined by 、. Switching off one area
    // must not report others as closed.
    expect(text).toMatch(/^【没有打开的数据】[^、]+：这些还没打开/m);
  },
);

test('rules speak only of what goes along', () => {
  // The store can be empty here, because which rules go along depends on the permissions and not
  // on the data.
  const rules = (permissions: DataArea[]): string => areaRules(new UserRecords(() => undefined, NOW, permissions));
  expect(rules(ALL)).toContain('成长力 = ');
  expect(rules(['diary'])).not.toMatch(/成长力|预算|逾期/);
});

test('long lists are cut, and say so', () => {
  const many = (count: number, build: (index: number) => object): object[] =>
    Array.from({ length: count }, (_, i) => build(i));
  // Amounts run from 1 to 100, which add up to 5050, and the largest is 第99顿 at ¥100. Ten bills
  // are shown and 90 left over; of 50 different finished tasks 20 are shown and 30 left over.
  const text = digest('今天花了多少，完成了什么', ALL, {
    transactions: many(100, (i) => bill('2026-06-18', i + 1, '餐饮', `第${i}顿`)),
    tasks: [
      ...many(40, (i) => task(`杂事${i}`, { dueDate: '2026-06-01' })),
      ...many(50, (i) => done(`小事${i}`, '2026-06-18')),
    ],
    diaries: many(9, (i) => diary('2026-06-18', `${i}${'长'.repeat(3000)}`)),
  });
  expect(text).toMatch(/^今天支出 ¥5050（100 笔）/m);
  expect(text).toMatch(/^今天的支出：第99顿 ¥100、.*，还有 90 笔更小的$/m);
  expect(text).toContain('没做完的 40 条，这里是最近的 20 条');
  expect(text).toMatch(/今天完成了 50 条：.*，还有 30 种$/m);
  // The nine diaries alone hold over 27,000 characters, so this bound fails if their texts go in
  // uncut.
  expect(text.length).toBeLessThan(6000);
});

test('what repeats is one entry with its count, also within the days that are asked for', () => {
  // i % 3 spreads the bills evenly over April, May and June, 20 each, and i % 8 over the 10th to
  // the 17th. Together they reach 17 June at i = 23, the latest day that the expectation names.
  const transactions = Array.from({ length: 60 }, (_, i) =>
    bill(`2026-0${4 + (i % 3)}-${10 + (i % 8)}`, 15, '餐饮', '奶茶'),
  );
  expect(digest('奶茶喝了几杯', ALL, { transactions })).toMatch(
    /^支出「奶茶」：共 60 笔 ¥900（6月 20 笔 ¥300、5月 20 笔 ¥300、4月 20 笔 ¥300），最近是 6月17日 ¥15/m,
  );
  // Naming April narrows the part in brackets to that month, while the total of 60 bills stays.
  expect(digest('奶茶四月喝了几杯', ALL, { transactions })).toMatch(/^支出「奶茶」：共 60 笔 ¥900（4月 20 笔 ¥300）/m);
});

// The second row repeats 急着 at the start of the diary, so a passage that matches a common word
// often must not win over the one about the tooth.
test.each([
  ['智齿医保报多少来着', ''],
  ['急着问，智齿能报多少', '急着请假，急着出门，急着付钱，急着回家。'],
])('of a long diary the part is told that "%s" is about', (said, opening) => {
  // The sentence that matters comes after 750 characters of filler, with 600 more behind it, so
  // neither the beginning nor the end of the text would show it.
  const long = `${opening}${'画到很晚。'.repeat(150)}牙医说拔智齿医保能报六成。${'下雨了。'.repeat(150)}`;
  // Nine newer entries stand before the old one, so it has to be found by its words and not by
  // being recent.
  const diaries = [...Array.from({ length: 9 }, (_, i) => diary(`2026-06-0${i + 1}`, '晴')), diary('2024-01-05', long)];
  expect(digest(said, ALL, { diaries })).toMatch(/^2024年1月5日 周五日记：….*医保能报六成.*…$/m);
});

test('a login in a note without a title is told only to who asks for it', () => {
  // The first two notes carry a login behind their opening words, and just those words may be
  // told. The third mentions an account but holds no login, so it is expected whole.
  const stickynotes = ['wifi密码 lanmao2046', '测试账号：demo07 / spring-88', '账号申请流程'].map((content) => ({
    content,
  }));
  expect(digest('早上好', ALL, { stickynotes })).toContain('「wifi密码」、「测试账号」、「账号申请流程」');
  expect(digest('家里wifi密码多少', ALL, { stickynotes })).toContain('lanmao2046');
});

test('a broken record costs only its own part', () => {
  // Silences the console and records the calls at once, so the test can also check that the
  // failure was reported.
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  // The diary has no content, which breaks the diary part. The other records are intact and must
  // still be told.
  const text = digest('门锁密码', ALL, { ...DATA, diaries: [{ id: 'diary_1', date: '2026-06-18' }] });
  expect(text).toContain('【任务】');
  expect(text).toContain('密码 4471#');
  expect(text).not.toContain('【日记】');
  expect(warn).toHaveBeenCalled();
  warn.mockRestore();
});

test('of two days with the same name each is told apart', () => {
  // In mid-December 元旦 can mean the one just under a year ago or the one in two weeks. The past
  // one is told with its year, the coming one, 1 January 2027, without.
  const december = new Date('2026-12-15T09:00:00');
  const text = digest('元旦干嘛', ALL, { diaries: [diary('2026-01-01', '去看了升旗')] }, december);
  expect(text).toContain('【用户问到的时间：2026年1月1日 周四】');
  expect(text).toContain('【用户问到的时间：1月1日 周五】');
});

test('without any records there is little to say, and nothing that isn’t so', () => {
  const text = digest('今天花了多少', ALL, {});
  // A total of zero is a true answer and stays, while areas with nothing to tell must not leave a
  // bare title behind.
  expect(text).toContain('今天支出 ¥0（0 笔）');
  expect(text).not.toMatch(/undefined|null|NaN|【学习】|【身体数据】/);
});

test('weather from yesterday is told as such', () => {
  // 86,400,000 milliseconds are one day, so the record dates from 17 June at 21:05. It is still
  // told, but with its time and without the heading for current weather.
  const weatherCache = { ...DATA.weatherCache, ts: NOW.getTime() - 86_400_000 };
  const text = digest('你好', ['weather'], { weatherCache });
  expect(text).toContain('小雨 24°C，湿度80%，武汉，更新于 昨天 21:05');
  expect(text).not.toContain('现在天气');
});

test('a login in a diary is told only to who asks for it', () => {
  // The entry is from today, so being recent must not be enough to bring the password along; the
  // question has to ask for it.
  const diaries = [diary('2026-06-18', '换了路由器，wifi密码：lanmao2046')];
  expect(digest('早上好', ALL, { diaries })).not.toContain('lanmao2046');
  expect(digest('家里wifi密码多少', ALL, { diaries })).toContain('lanmao2046');
});

test('the newest twelve turning points stand before the portrait', () => {
  // The thirteen entries share one importance and one time, so their place in the list decides:
  // number 0 falls out and 1 to 12 remain.
  const aiTurningPoints = Array.from({ length: 13 }, (_, n) => ({
    id: `${n}`,
    type: 'tough_time',
    content: `大事${n}。`,
    importance: 5,
    created_at: at('2026-01-01'),
  }));
  const text = digest('早', ALL, { aiTurningPoints, aiUserProfile: '她爱看海' });
  // The full stop after the number keeps 大事1 from matching 大事10 to 大事12. The s flag lets the dots
  // run across line breaks, as the entries may stand on separate lines.
  expect(text).toMatch(/大事1。.*大事12。.*她爱看海/s);
  expect(text).not.toContain('大事0。');
});

// Both feasts follow the lunar calendar, so their solar dates hold for 2026 alone.
test.each([
  ['2026-02-16', '除夕'],
  ['2026-03-03', '元宵'],
])('%s is known as %s', (day, feast) => {
  expect(digest('早', ALL, {}, new Date(`${day}T09:00:00`))).toContain(`今天是${feast}`);
});
