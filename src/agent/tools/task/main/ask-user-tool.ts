/*
 * Puts a question with a few options before the user and returns the chosen text to the agent.
 * Options become plain texts first, then the count on the context is checked, and only then does
 * the call wait on context.askUser. A spent count or a dismissed card is a success with a note
 * that tells the model to decide by itself, while unusable arguments are failures.
 */
import { isRecord } from '../../../../base/data/shared/objects';
import { cutText } from '../../../../base/data/shared/text';
import { failure, toolClass } from '../../main/tool';

const MAX_QUESTION_LEN = 300;
const MAX_OPTIONS = 4;
const MAX_ASK_PER_TASK = 3;

const DESCRIPTION = `弹出一张提问卡片，等用户选择，返回他选的那一项文字。
【何时用】两条路代价差别很大、选错了不好回头时（如删掉重做还是保留着改，报告用哪种风格）；或者用户的喜好从上下文里看不出来时（颜色、口味、格式）。问题用一句话说清楚，给 2 到 4 个具体的选项。
【何时不用】你自己能定的事：默认做法就够好、试一下代价很小、上下文里已经有答案。
【注意】每个任务最多问 3 次，再问会被拦下，由你自己决定。
参数：question 问题；options 选项；allow_text 是否允许用户自己写。`;

/** Lets the user choose at a fork in the work. */
export const AskUserTool = toolClass({
  name: 'ask_user',
  description: DESCRIPTION,
  inputSchema: {
    type: 'object',
    properties: {
      question: { type: 'string', description: '要问的问题，一句话。如“记账报告想要哪种风格？”' },
      options: {
        type: 'array',
        items: { type: 'string' },
        description: '选项，2 到 4 个短句。如 ["简洁表格", "图文并茂"]',
      },
      allow_text: { type: 'boolean', description: '是否允许自由填写，默认 false。选项已经够用时不需要' },
    },
    required: ['question', 'options'],
  },
  async implementation(args, context) {
    const question = textOf(args.question);
    if (!question) return failure('ask_user 需要非空的 question（要问用户的问题，一句话）');
    // Blanks go before the cut to four, so they take no place on the card. The full list is kept
    // for the note about what wasn't seen.
    const given = args.options.map(optionOf).filter(Boolean);
    const options = given.slice(0, MAX_OPTIONS);
    if (options.length === 0) return failure('ask_user 需要 options（选项数组，至少 1 项、最多 4 项）');

    const asked = context._askUserCount ?? 0;
    // Counted after the arguments are checked, so a malformed call costs nothing, and before the
    // await, so calls that overlap can't share a number. Counts 0, 1 and 2 pass; 3 is stopped.
    context._askUserCount = asked + 1;
    if (asked >= MAX_ASK_PER_TASK) {
      const note = `提问次数已用完（单任务最多 ${MAX_ASK_PER_TASK} 次）。请自行决策并在总结中说明你的选择。`;
      return { success: true, message: '提问次数已用完', data: { limited: true, note } };
    }
    if (!context.askUser) return failure('当前环境不支持提问（无 askUser 通道）');

    const shown = question.length > MAX_QUESTION_LEN ? cutText(question, MAX_QUESTION_LEN - 1, '…') : question;
    const answer = await context.askUser(shown, options, args.allow_text === true);
    if (answer === null) {
      const note = '用户未作选择。请自行决策并在总结中说明你的选择。';
      return { success: true, message: '用户取消了本次提问', data: { cancelled: true, note } };
    }
    // With four options or fewer this is an empty text, and so is the note; spreading it below
    // then adds no field.
    const unseen = given.slice(MAX_OPTIONS).join('、');
    const note = unseen && `卡片上只有前 ${MAX_OPTIONS} 项，用户没有看到：${unseen}`;
    return { success: true, message: `用户选择了「${answer}」`, data: { answer, ...(note && { note }) } };
  },
});

const textOf = (value: unknown): string => String(value ?? '').trim();

/**
 * The order decides: a record with both a label and a value is shown by its label.
 */
const NAMES = ['label', 'text', 'title', 'name', 'option', 'value'];

/** Some models write options as records: with a name, and what would follow from it. */
function optionOf(option: unknown): string {
  // {title: '丙', description: '要重做'} becomes "丙：要重做". A record without a usable name throws, so
  // the model hears about it instead of the user seeing a gap.
  if (!isRecord(option)) return textOf(option);
  const name = NAMES.map((field) => textOf(option[field])).find(Boolean);
  if (!name) throw new Error(`看不懂这个选项，请把 options 直接写成几句话：${JSON.stringify(option)}`);
  return [name, textOf(option.description)].filter(Boolean).join('：');
}
