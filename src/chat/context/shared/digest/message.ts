import { detectEmotionSignal, type EmotionSignal } from '../emotion';
import { type Span, spansIn } from '../span';

/** What the user is talking about, by the words that give it away. */
const TOPICS = {
  diary: /日记|写了|记录|感受|心情|情绪|今天|昨天|最近/,
  tasks: /任务|待办|逾期|截止|完成|计划|今天要|记得/,
  finance: /记账|花了|买了|吃了|消费|收入|支出|钱|预算|分析|统计|报表|报告|结构|类别|排行|超支|结余|总结|明细|消费习惯/,
  study: /学习|目标|进度|背了|练了|读了|练习|打卡/,
  sticky: /便利贴|想法|笔记|收藏|文件夹/,
  lifeSim: /五维|成长力|力量|智慧|阅历|财富|从容|人生养成|里程碑|等级|属性|升级/,
  workspace: /思维链|工作模式|节点|连线|项目|画布/,
};
const FINANCE_ANALYSIS = /分析|统计|报表|报告|结构|类别|排行|超支|结余|总结|回顾|明细|消费习惯|建议|节约|花了多少/;
const UNUSUAL_SPENDING = /异常|反常|不正常|比平时|平均/;
const LOOKS_BACK = /总结|回顾|周报/;
/** What a day or a week is made of. */
const DAILY: readonly Topic[] = ['diary', 'tasks', 'finance', 'study'];
/** A message about none of these is small talk. */
const BUSINESS = ['tasks', 'finance', 'study', 'sticky', 'lifeSim'] as const;

type Topic = keyof typeof TOPICS;

/** The message being answered decides which records the model gets to see. */
export class UserMessage {
  readonly signal: EmotionSignal;

  /** The days that it speaks of: what the user did on them is told in full. */
  readonly spans: readonly Span[];

  constructor(
    private readonly text: string,
    now: Date,
  ) {
    this.signal = detectEmotionSignal(text);
    this.spans = spansIn(text, now);
  }

  get isLow(): boolean {
    return this.signal !== 'neutral';
  }

  isAbout(topic: Topic): boolean {
    if (TOPICS[topic].test(this.text) || (topic === 'diary' && this.isLow)) return true;
    return DAILY.includes(topic) && LOOKS_BACK.test(this.text) && this.spans.length > 0;
  }

  get wantsFinanceAnalysis(): boolean {
    return this.isAbout('finance') && FINANCE_ANALYSIS.test(this.text);
  }

  get wantsUnusualSpending(): boolean {
    return this.isAbout('finance') && UNUSUAL_SPENDING.test(this.text);
  }

  get isSmallTalk(): boolean {
    return !BUSINESS.some((topic) => this.isAbout(topic));
  }
}
