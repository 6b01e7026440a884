/*
 * Runs a guided daily reflection inside an ordinary chat, without a stored state of its own. Where
 * the conversation stands is rebuilt from the message history: the newest opening marks the start,
 * and questions and answers alternate from there. The collected answers go into a request for
 * reflection points, and the points into the closing words.
 */
import { tsToLocalDate } from '../../../base/data/shared/dates';
import type { ChatMessage, Day, ReflectionAnswer, ReflectionPoint } from '../../../shell/store/shared/records';
import { questionsOf, type ReflectionQuestion } from '../../focus/shared/daily-questions';

/**
 * openReflection finds the start by this text with an empty question, so a changed wording makes
 * conversations already begun unrecognizable.
 */
export const firstWords = (question: string): string =>
  `我们来做个今日反省吧，今天有 3 个问题想和你一起看看。\n\n${question}`;

export const answered = ({ id, category, text }: ReflectionQuestion, answer: string): ReflectionAnswer => ({
  questionId: id,
  category,
  question: text,
  answer,
});

interface OpenReflection {
  date: Day;
  questions: readonly ReflectionQuestion[];
  answers: readonly ReflectionAnswer[];
}

/** The day's questions, as far as they are answered, when a conversation ends with one of them. */
export function openReflection(history: readonly ChatMessage[]): OpenReflection | null {
  const start = history.findLastIndex(
    ({ role, content }) => role === 'assistant' && content.startsWith(firstWords('')),
  );
  // Without an opening, start is -1 and this holds just the last message; the next line rejects
  // that case before it is used.
  const said = history.slice(start);
  // An odd count ends with a question: the opening alone is 1, question, answer, question is 3.
  // After an answer the count is even, and nothing is open.
  if (start < 0 || said.length % 2 === 0) return null;
  // The day of the opening counts, so a reflection that runs past midnight keeps its date and
  // questions.
  const date = tsToLocalDate(said[0]!.ts);
  const questions = questionsOf(date);
  const asked = said.filter((_, place) => place % 2 === 0);
  // A message may say something before its question, hence the look at the end. Beyond the last
  // question "\0" stands in, because every text ends with an empty string.
  const isGuide = asked.every(({ content }, place) => content.endsWith(questions[place]?.text ?? '\0'));
  const replies = said.filter((_, place) => place % 2 === 1);
  // There is one reply fewer than there are questions asked, so each reply has its question. After
  // the opening alone, answers is empty.
  return isGuide
    ? { date, questions, answers: replies.map(({ content }, place) => answered(questions[place]!, content.trim())) }
    : null;
}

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
  // Any type other than "good" is shown as a shortcoming.
  const lines = points.map(({ type, text }) => `- ${type === 'good' ? '做得好' : '不足'}：${text}`);
  const summary =
    points.length > 0
      ? [`我帮你整理了 ${points.length} 条反省：`, ...lines].join('\n')
      : '今天的回答已保存，你可以稍后在「记录 → 每日一省」里补充反省要点。';
  return `反省已保存到「记录 → 每日一省」。\n\n${summary}\n\n你可以在「记录 → 每日一省」里查看完整记录。`;
}
