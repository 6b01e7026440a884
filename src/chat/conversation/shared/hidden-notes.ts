import { withoutQuotes } from '../../../shell/ui/shared/quote-block';
import { wantsEntry } from './entry-words';

const PERSONA_WORDS =
  /你应该|你要|你以后|我希望你|别这么|不要这样|不要用|不要叫我|不要总|不要主动|不要加|保持这种|就要这种|这样很好|正式一点|随意一点|幽默一点|严肃一点|简洁一点|多说点|你是我的|你叫|身份是|角色是|性格|风格/;

/** Two line breaks, then one bracketed line without a "]" inside: `withoutHiddenNotes` finds them by this form. */
const note = (text: string): string => `\n\n[系统指令：${text}]`;

const ACTION_NOTE = note(
  // The words that call for it also stand in "帮我想想".
  '这条消息多半是记账或写入请求。要真的写进软件，回复末尾必须带上操作块，以 @@ACTION_START 开头、@@ACTION_END 结尾；只用文字答应不会被执行。一次删好几条的，先在回复里问一句。如果只是聊天或提问，照常回答就好。',
);
const PERSONA_NOTE = note(
  // The words that call for it also stand in "你叫什么" and "他是什么性格".
  '对方多半在训练你的自定义人格。是的话，回复末尾必须带上操作块，用 update_custom_persona 操作；它的 instructions 只写这一次新增或纠正的规则，用第三人称描述你自己。如果只是聊天或提问，照常回答就好。',
);

const inOneLine = (parts: readonly string[]): string => parts.join('；').replace(/\s+/g, ' ').replaceAll(']', '');

/** Else "不对，是 28" becomes a change to a bill that isn't there yet. */
export const openCardNote = (lines: readonly string[]): string =>
  note(
    `有一张确认卡片还没点，里面的还没写入：${inOneLine(lines)}。对方是在答应这件事，就请对方点卡片上的按钮，不要再写一遍。对方要改它的内容，就只把改的那一条完整地重写一遍，不要用修改或删除的操作，旧的会自动换掉。对方说的是别的事，就不用提它。`,
  );

/** Before the user's next words: what became of the actions in the reply above. `day`: when "今天" was, if it isn't today. */
export const cardNote = (day: string, entries: readonly string[]): string =>
  `[系统记录${day && `，${day}`}：${inOneLine(entries)}]\n`;

/** Behind a reply whose actions can't be read. */
export const faultNote = (faults: readonly string[]): string =>
  note(
    `刚才的操作块没法执行，什么都还没写入。原因：${inOneLine(faults)}。请只把操作块完整地重写一遍，别的话都不用说。用户没说过的内容不要编；要是缺了用户还没说的，就写 @@ACTION_START{}@@ACTION_END。`,
  ).trim();

/** With it the model says that the user no longer explains a card. */
export const END_EXPLANATION = 'end_explanation';
export const EXPLANATION_NOTE = note(
  `对方正在把一张知识卡讲给你听。这条消息是在讲它、问它，或者回应你的点评，就继续当教练。明显在说别的事，就像平常聊天那样回应，要写进软件的照常带上操作块，并在回复末尾另外加上 @@ACTION_START{"type":"${END_EXPLANATION}"}@@ACTION_END。`,
);

/** What the model is told behind the user's words, for this one request only. */
export function hiddenNotes(text: string, persona: string | undefined): string {
  if (/@quick/i.test(text)) return '';
  const own = withoutQuotes(text);
  const trains = persona === 'custom' && (PERSONA_WORDS.test(own) || /说话.*一点/s.test(own));
  return (wantsEntry(text) ? ACTION_NOTE : '') + (trains ? PERSONA_NOTE : '');
}

/** Earlier versions stored the notes with the message. */
export function withoutHiddenNotes(text: string): string {
  return text.replace(/\n\n\[系统指令：[^\]]*\]/g, '');
}
