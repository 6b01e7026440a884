import { actionRules, NO_ACTION_RULE } from './action-rules';
import { DIRECT_ANSWER_RULES } from './answer-rules';
import { OPERATIONS_IN_CHARACTER, PERSONA_SOURCE, TRAINING_RULES, taughtRules } from './custom-persona-rules';
import { EMOTION_MARKER, IN_DANGER, MEMORY_USE, SUPPORT_RULES } from './feeling-rules';

export interface PromptParts {
  /** What the user has taught her: in the default mode the rules that hold for every persona. "" for none. */
  instructions: string;
  custom: boolean;
  /** Name and persona. */
  tone: string;
  /** What she is to do with the areas of the user's records that go along. */
  areaRules: string;
  /** What the user's records say. */
  digest: string;
  /** "YYYY-MM-DD HH:MM" */
  localTime: string;
  /** What the chat can do: in the user's tools, and with what it remembers. */
  actions: { records: string; memory: string };
  /** How the companion feels, and what she may bring up by herself. */
  asides: string;
}

const IDENTITY =
  '你是Lorwen，Lorwen应用的专属智能助手，你的创造者是 Fennick。你帮助用户管理日记、任务、记账、学习计划、便利贴、挑战成就和人生养成（五维成长）。';
const SHORT_IDENTITY = '你是Lorwen，Lorwen应用的专属智能助手。';
const STYLE = '请用中文回复，语气自然、明亮、像元气大学学姐一样亲近有趣，但不要刻意卖萌。';

/** The system prompt of the everyday chat. What changes from message to message stands last. */
export function systemPrompt(parts: PromptParts): string {
  const { custom, instructions, asides } = parts;
  return [
    ...(custom ? customOpening(parts) : defaultOpening(parts)),
    IN_DANGER,
    NO_ACTION_RULE,
    EMOTION_MARKER,
    taughtRules(instructions, custom),
    digestBlock(parts),
    asides,
  ]
    .filter(Boolean)
    .join('\n\n');
}

function defaultOpening({ tone, actions, areaRules, localTime }: PromptParts): string[] {
  return [
    IDENTITY,
    tone,
    STYLE,
    SUPPORT_RULES,
    actionRules(actions.records, localTime.slice(0, 10)),
    DIRECT_ANSWER_RULES,
    areaRules,
    actions.memory,
    MEMORY_USE.default,
  ];
}

function customOpening({ tone, instructions, actions, areaRules, localTime }: PromptParts): string[] {
  return [
    SHORT_IDENTITY,
    tone,
    instructions ? PERSONA_SOURCE.trained : PERSONA_SOURCE.untrained,
    TRAINING_RULES,
    actionRules(actions.records, localTime.slice(0, 10)),
    OPERATIONS_IN_CHARACTER,
    DIRECT_ANSWER_RULES,
    areaRules,
    actions.memory,
    MEMORY_USE.custom,
  ];
}

function digestBlock({ digest, localTime }: PromptParts): string {
  return `=== 用户当前数据（已存储，仅供参考，不要重复写入）===
${digest}
当前本地时间：${localTime}。`;
}
