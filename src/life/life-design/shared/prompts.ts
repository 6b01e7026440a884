import { cutText } from '../../../base/data/shared/text';
import { IN_DANGER } from '../../../chat/context/shared/prompt/feeling-rules';
import type { BlueprintChapter, Day, LifeDesignSession } from '../../../shell/store/shared/records';
import { BLUEPRINT_CHAPTERS, chapterText } from './chapters';
import { LD_MODE_RULES, LIFE_DESIGN_PROMPT } from './designer-prompt';
import { buildAPIMessages, isInterrupted, messagesOf, missingChapters, type Turn, writtenChapters } from './session';

const START_MARKER = '@@ACTION_START[{"type":"start_life_blueprint"}]@@ACTION_END';
const QUOTED_LENGTH = 200;
/** Of the blueprint, when the model looks for what is worth remembering. */
const INSIGHT_SOURCE = 20_000;

interface Speaker {
  /** How Lorwen speaks. */
  tone: string;
  /** What time it is for her. */
  moment: string;
  facts: readonly string[];
  rules: readonly string[];
  /** What the user has taught her, as the everyday chat puts it. */
  taught: string;
}

const IDENTITY =
  '你是Lorwen，Lorwen应用的专属智能助手，你的创造者是 Fennick。现在是「人生设计模式」里一段单独的对话，你以斯坦福人生设计师的身份陪着用户。';

export function designerSystemPrompt({ tone, moment, facts, rules, taught }: Speaker): string {
  return [
    IDENTITY,
    tone,
    facts.length > 0 && `【用户基础资料】\n${facts.join('\n')}`,
    rules.length > 0 &&
      `【与用户相处守则（用户亲自设定，优先级高于你自己的习惯）】\n${rules.map((rule) => `- ${rule}`).join('\n')}`,
    LIFE_DESIGN_PROMPT,
    LD_MODE_RULES,
    IN_DANGER,
    moment,
    taught,
  ]
    .filter(Boolean)
    .join('\n\n');
}

/** The first words of a round. */
export const OPENING =
  '[系统：用户刚从侧栏第一次进入人生设计模式。请照「怎么开始」那一节来开场：用大白话说明这套方法来自斯坦福最受欢迎的人生设计课；说一下大概怎么走（四个阶段，大约 6 到 9 个主要问题，30 到 60 分钟）和最后会得到什么；告诉对方不需要先知道自己热爱什么。然后问第一个主要问题：请对方给健康、工作、娱乐、爱这四个仪表盘打分。只说这一轮该说的话，不要一次问好几个问题。]';

/** For somebody who comes back to a conversation. */
export function welcomeBack(session: LifeDesignSession): string {
  const last = messagesOf(session).findLast(({ role, kind }) => role === 'assistant' && kind !== 'chapter');
  const parts = [
    '用户回到了这段人生设计的对话。用一两句话欢迎对方回来，不要重复完整的开场，然后从上次停下的地方接着聊。',
    last && `你上一轮的最后一个问题是：${cutText(last.content, QUOTED_LENGTH, '……')} `,
    session.stage === 'done' &&
      '这一轮设计已经走完，蓝图也交给对方了。自然地往下聊就好：可以把三个计划聊深一点、改一改，或者问问原型行动进行得怎么样，不要把流程从头再走一遍。如果对方想完全重新开始，就提醒对方点侧栏的「人生设计」，选「重新开始一轮设计」。',
    isInterrupted(session) &&
      `蓝图还没有动笔。欢迎之后，先问问对方要不要现在就开始写；对方同意的话，在回复末尾加上 ${START_MARKER}。`,
  ];
  return `[系统：${parts.filter(Boolean).join('')}]`;
}

/** Behind a message that comes while the blueprint is half written. */
function unfinishedNote(session: LifeDesignSession): string {
  const counts = `已经写了 ${writtenChapters(session).length} 章，一共 ${BLUEPRINT_CHAPTERS.length} 章`;
  return `\n\n[系统：《个人人生设计蓝图》还没写完，${counts}。先简短地回应这条消息，再问问对方要不要把蓝图写完；对方同意的话，在回复末尾加上 ${START_MARKER}。]`;
}

/** What the model gets for one turn. An `instruction` is a turn of its own that is stored nowhere. */
export function turnMessages(session: LifeDesignSession, instruction?: string): Turn[] {
  const turns = buildAPIMessages(session);
  if (instruction) return [...turns, { role: 'user', content: instruction }];
  if (!isInterrupted(session)) return turns;
  const newest = turns.findLastIndex(({ role }) => role === 'user');
  return turns.map((turn, index) =>
    index === newest ? { ...turn, content: turn.content + unfinishedNote(session) } : turn,
  );
}

export const chapterSystemPrompt = (tone: string, taught: string): string =>
  `你是Lorwen，Lorwen应用的专属智能助手。你用斯坦福人生设计课的方法陪用户聊过，现在正在写《个人人生设计蓝图》里的一章。用 Markdown 写成自然的段落，内容长的时候欢迎用小标题和列表，但不要写一级标题，章节标题由系统来加。\n\n${tone}\n${taught}`.trimEnd();

/** The chapter that the actions have to fit: it has the plans, and which one is tried first. */
const PLANS = BLUEPRINT_CHAPTERS.findIndex(({ key }) => key === 'odyssey');

/** `written`: the chapters before this one. */
export function chapterPrompt(digest: string, written: readonly BlueprintChapter[], today: Day): string {
  const index = written.length;
  const { title, target, instruction } = BLUEPRINT_CHAPTERS[index]!;
  const fit = index > PLANS ? `说到行动，要和第 ${PLANS + 1} 章选定的原型一致。` : '';
  const before =
    index > 0
      ? `\n=== 前面几章已经写过 ===\n${written.map(chapterText).join('\n\n')}\n\n接着往下写，不要再讲一遍，也不要再引同一句话。${fit}\n`
      : '';
  return `请根据下面这场真实的人生设计对话，写出蓝图的第 ${index + 1} 章「${title}」。

写作要求：
- 今天是 ${today}，说到年份和日子都从今天算起。
- 只输出这一章的正文，不要章节标题，不要开场白，也不要结束语。
- 材料够就写到 ${target} 字左右，不够就写短，不要凑。
- 每个判断都要有依据，依据只能是用户自己说的话；Lorwen说的只用来看懂上下文。引用要用原话。
- 这一章要写的、对话里却没聊到的，就直说还没聊到，留一个问题给对方，不要替他编。
- 用第二人称「你」，温暖，也敏锐，就像Lorwen当面把蓝图交到对方手里。
- 本章内容：${instruction}
${before}
=== 人生设计对话记录 ===
${digest || '（还没有聊过）'}`;
}

export const INSIGHT_SYSTEM_PROMPT = '你是Lorwen，Lorwen应用的专属智能助手。你只输出 JSON 数组，不输出任何其他内容。';

export function insightPrompt(chapters: readonly BlueprintChapter[], today: Day): string {
  const text = chapters.map(({ title, content }) => `【${title}】\n${content}`).join('\n\n');
  return `请从用户的人生设计蓝图里，挑出 3 到 6 条值得Lorwen长期记住的要点，比如指南针的方向、能量的规律、三个五年计划的关键、准备动手的原型行动。每条一句话，不超过 60 字，完全以蓝图为准。今天是 ${today}，「这周六」这样的日子写成几月几日。只输出 JSON 数组，格式是 [{"type":"save_memory","content":"……"}]，不要任何解释。

=== 蓝图全文 ===
${cutText(text, INSIGHT_SOURCE)}`;
}

/** "还差 5 章": for somebody who comes back to a blueprint that is half written. */
export const goingOnNotice = (session: LifeDesignSession): string =>
  `欢迎回来。你的《个人人生设计蓝图》还差 ${missingChapters(session)} 章，我这就接着写。`;
