/*
 * Holds the ready-made jobs behind the cards of the jobs page. The page draws a card from `label`,
 * `desc` and the text that describeSchedule makes of `schedule`, and a click hands the whole
 * template to openEditor; nothing here is compiled or stored by itself. Entries for 'notify' carry
 * a fixed title and body, those for 'agent_run' a prompt. The prompts written out here ask for
 * notify at the end, as that is how the text reaches the user, and several ask for
 * job_memory_append first, so that later runs can avoid repeating themselves.
 */
import type { CronWork } from '../../../shell/bridge/shared/types';
import type { FriendlySchedule } from '../shared/cron-format';
import { DAILY_REVIEW } from '../shared/daily-review';

/**
 * Joined with CronWork, which brings `executor` and `payload`, so an entry says what to do in the
 * same shape as a job does.
 */
export type Template = CronWork & {
  /**
   * Differs from entry to entry; keep it so when adding one.
   */
  id: string;
  /** On its card. */
  label: string;
  /**
   * Written by hand, not derived from `schedule`. The 'sleep' entry says 23:00 in both places, so
   * a new time has to be changed in both.
   */
  desc: string;
  /**
   * Strings, as the editor's fields hold them. The unit is in minutes: intervalNum '2' with
   * intervalUnit '60' means 2 × 60 = 120 minutes and reads "每 2 小时" on the card. Weekdays count
   * from Sunday, so ['0'] is Sunday and ['1'] Monday.
   */
  schedule: FriendlySchedule;
  /** Of the job that it begins. */
  name: string;
};

/** Jobs to begin with. None needs the network: a job that runs alone has no way there. */
export const CRON_PRESETS: readonly Template[] = [
  {
    id: 'drink',
    label: '💧 喝水提醒',
    desc: '每小时提醒你起身喝水、活动一下',
    schedule: { mode: 'interval', intervalNum: '60', intervalUnit: '1' },
    name: '喝水提醒',
    executor: 'notify',
    payload: { title: '该喝水啦💧', body: '起来倒杯水，活动一下～' },
  },
  {
    id: 'sitting',
    label: '🧘 久坐提醒',
    desc: '每 45 分钟提醒起身伸展、放松腰颈',
    schedule: { mode: 'interval', intervalNum: '45', intervalUnit: '1' },
    name: '久坐提醒',
    executor: 'notify',
    payload: { title: '久坐提醒', body: '站起来伸展一下，放松腰颈' },
  },
  {
    id: 'sleep',
    label: '🌙 睡前提醒',
    desc: '每晚 23:00 提醒放下手机早点休息',
    schedule: { mode: 'daily', time: '23:00' },
    name: '睡前提醒',
    executor: 'notify',
    payload: { title: '该睡觉啦🌙', body: '放下手机，早点休息，晚安～' },
  },
  {
    id: 'family',
    label: '📞 父母联系提醒',
    desc: '每周日 10:00 提醒给家人打个电话',
    schedule: { mode: 'weekly', time: '10:00', weekdays: ['0'] },
    name: '父母联系提醒',
    executor: 'notify',
    payload: { title: '问候家人📞', body: '给爸妈打个电话或发条消息，简单问候近况吧' },
  },
  {
    id: 'words',
    label: '📚 每日 5 个英语单词',
    desc: '词义、音标、例句加记忆提示，不重复推荐',
    schedule: { mode: 'daily', time: '08:30' },
    name: '每日 5 个英语单词',
    executor: 'agent_run',
    payload: {
      prompt:
        '每天教我 5 个真正用得上的英语单词，优先挑日常聊天和工作里常碰到的。每个词写清中文意思、音标、一句地道的例句，再送我一个好记的小窍门，比如词根、谐音或者一个画面。之前教过的你都看得到，别再重复。最后用 job_memory_append 把这 5 个词记成一行，再用 notify 把单词发给我。',
    },
  },
  {
    id: 'history',
    label: '📜 历史上的今天',
    desc: '科技、电影、音乐领域的今日往事',
    schedule: { mode: 'daily', time: '09:30' },
    name: '历史上的今天',
    executor: 'agent_run',
    payload: {
      prompt:
        '给我讲一件历史上的今天发生的趣事，科技、电影、音乐这些领域都可以，挑你最有把握的一件，年份和日期别记错。像朋友聊天那样把来龙去脉讲清楚：当时是什么情形，为什么后来还有人记得它。200 到 300 字，讲完用 notify 发给我。',
    },
  },
  {
    id: 'why',
    label: '🌟 每日一个为什么',
    desc: '先抛问题再揭晓答案的趣味冷知识',
    schedule: { mode: 'daily', time: '18:30' },
    name: '每日一个为什么',
    executor: 'agent_run',
    payload: {
      prompt:
        '给我出一个让人忍不住想知道答案的“为什么”，先把问题抛出来，再慢慢揭晓。科学、生活、历史、自然、美食、文化、动物、人体，哪个方向都行，每天换着来，问过的不要再问。答案要准，用大白话讲，生动一点，200 到 300 字。最后用 job_memory_append 记下这个问题，再用 notify 把问题和答案发给我。',
    },
  },
  {
    id: 'movie',
    label: '🎬 经典电影推荐',
    desc: '评分口碑俱佳的一部电影，绝不剧透',
    schedule: { mode: 'daily', time: '20:00' },
    name: '经典电影推荐',
    executor: 'agent_run',
    payload: {
      prompt:
        '今晚推荐我一部口碑很好的经典电影。告诉我片名、年份和导演，故事从哪里开始，最打动人的地方是什么，什么样的心情适合看它。千万不要剧透。推荐过的就别再推荐了：选好以后用 job_memory_append 记下片名，再用 notify 发给我。',
    },
  },
  {
    id: 'story',
    label: '🛏️ 儿童睡前故事',
    desc: '3-5 分钟温和小故事，结尾带寓意',
    schedule: { mode: 'daily', time: '20:30' },
    name: '每日儿童睡前故事',
    executor: 'agent_run',
    payload: {
      prompt:
        '写一个给孩子听的睡前故事，大声念出来大约 3 到 5 分钟。要有完整的情节，句子短一些，语气温柔，不吓人，越到后面越安静，听着听着就想睡了。结尾用一两句话带出一个小道理，不说教。主角和主题每天都换新的，写完用 job_memory_append 记下今天的主题，再用 notify 把故事发给我。',
    },
  },
  {
    id: 'interview',
    label: '🎤 面试复习提醒',
    desc: '每 2 小时复习大模型面试要点 + 模拟题',
    schedule: { mode: 'interval', intervalNum: '2', intervalUnit: '60' },
    name: '面试复习提醒',
    executor: 'agent_run',
    payload: {
      prompt:
        '我在准备大模型方向的面试，每两小时带我复习一小会儿：提醒我回想项目亮点和技术难点，讲清一个常被问到的知识点，再出 3 道模拟题让我自己先想。换着考点来，整体不超过 300 字，轻松一点，别让我紧张。最后用 notify 发给我。',
    },
  },
  {
    id: 'daily-review',
    label: '🌱 每日成长简报',
    desc: '复盘今天、规划明天，直接写进待办清单',
    schedule: { mode: 'daily', time: '21:00' },
    name: '每日成长简报',
    executor: 'agent_run',
    payload: {
      prompt: DAILY_REVIEW,
    },
  },
  {
    id: 'weekly-review',
    label: '🗓️ 每周复盘',
    desc: '本周完成情况、花费概况与下周建议',
    schedule: { mode: 'weekly', time: '09:00', weekdays: ['1'] },
    name: '每周复盘',
    executor: 'agent_run',
    payload: {
      prompt:
        '帮我回头看看刚过去的一周。读一读我这周的日记、任务、账单这些记录，告诉我做成了哪些事、哪些还欠着，钱主要花在了哪里，再给下周一两条具体、做得到的建议。只说记录里真有的，不超过 300 字，写完用 notify 发给我。',
    },
  },
];
