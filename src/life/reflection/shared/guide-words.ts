/*
 * Holds the wording of the guided talk, both what the user reads and what the model is asked, and
 * reads the model's verdict on an answer. `answerCheck` asks for the JSON object that `heardIn`
 * takes apart, and `pointsRequest` works on answers in the shape that `answered` gives them.
 * Nothing is stored here.
 */
import { recordOf } from '../../../base/data/shared/objects';
import { trimmed } from '../../../base/data/shared/text';
import { jsonIn } from '../../../chat/models/shared/json-reply';
import type { ReflectionAnswer, ReflectionPoint } from '../../../shell/store/shared/records';
import type { ReflectionQuestion } from './daily-questions';

export const firstWords = (question: string): string =>
  `我们来做个今日反省吧，今天有 3 个问题想和你一起看看。\n\n${question}`;

/**
 * The question's text goes in beside its id, so later prompts need no look-up in the bank.
 */
export const answered = ({ id, category, text }: ReflectionQuestion, answer: string): ReflectionAnswer => ({
  questionId: id,
  category,
  question: text,
  answer,
});

export const goingOn = (question: string): string => `我们接着上次的聊。\n\n${question}`;

/** Whether what the user has said is an answer at all, and whether it asks for something besides. */
export function answerCheck(question: string, said: string): string {
  return `每日一省问了用户一个问题，用户说了一句话。请判断这句话是不是在回答它。

- 答得短、答得随意、答得跑题，都算回答；说没有、不知道、这题跳过，也算。
- 明显是不想再往下答了、想退出，或者在让你办别的事、另外起了话头，才不算。
- 话里流露出伤害自己的念头，不算：这时候不能接着问下一题，要先陪着说话。
- 拿不准就算回答。
- 先回答了问题，又顺口让你办另一件事（如记一笔账、加个提醒），也算回答：把让你办事的那一段原话抄进 aside。只是在回答里说到打算，不算让你办事，aside 留空。

只输出一个 JSON 对象，不要别的文字，比如：{"isAnswer": true, "aside": ""}

问题：${question}
用户说：${said}`;
}

/**
 * `aside` is filled only when `isAnswer` is true.
 */
export interface Heard {
  isAnswer: boolean;
  /** What the user wants done besides, in their own words; "" for nothing. */
  aside: string;
}

/**
 * Only a literal false means no answer; a missing or different value counts as one, in line with
 * the prompt's rule for doubt. From "早睡了，帮我记一笔账" an aside "帮我记一笔账" is passed on, while words that
 * aren't in it are replaced by all that was said.
 */
export function heardIn(reply: string, said: string): Heard {
  const { isAnswer, aside } = recordOf(jsonIn(reply, '{}'));
  const words = trimmed(aside);
  // An aside equal to the whole message would leave no answer beside it, so it is dropped.
  if (isAnswer === false || words === said.trim()) return { isAnswer: isAnswer !== false, aside: '' };
  // Nobody is made to say what they haven't said.
  return { isAnswer: true, aside: words && !said.includes(words) ? said : words };
}

/**
 * The types and the limit of 30 characters match what `parseReflectionList` accepts and cuts to.
 */
export function pointsRequest(answers: readonly ReflectionAnswer[]): string {
  const texts = answers.map(({ question, answer }) => `Q: ${question}\nA: ${answer}`);
  return `请根据用户今天的回答，提炼 2 到 4 条反省要点。

规则：
- 只输出一个 JSON 数组，不要解释，也不要 Markdown 代码块。
- type 只能是 "good"（做得好）或 "bad"（不足）。
- text 用简短的中文，不超过 30 个字。
- 温和、对人有帮助，不要苛责。

格式要和下面一样：
[{"type":"good","text":"累了就去休息，没有硬撑"},{"type":"bad","text":"睡前又刷了很久手机"}]

用户回答：
${texts.join('\n\n')}`;
}

/** The guide's last words when all is stored. */
export function savedWords(points: readonly ReflectionPoint[]): string {
  const lines = points.map(({ type, text }) => `- ${type === 'good' ? '做得好' : '不足'}：${text}`);
  // Without points the user still learns that the answers are stored.
  const summary =
    points.length > 0
      ? [`我帮你整理了 ${points.length} 条反省：`, ...lines].join('\n')
      : '今天的回答已保存，你可以稍后在「记录 → 每日一省」里补充反省要点。';
  return `反省已保存到「记录 → 每日一省」。\n\n${summary}\n\n你可以在「记录 → 每日一省」里查看完整记录。`;
}
