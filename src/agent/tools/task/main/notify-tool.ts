/*
 * Cuts a title and body to length and sends them as a notify event through the context's
 * onProgress. The uncut text goes along only if something was cut. Trouble in passing the event on
 * is logged and reported as delivered: false, but doesn't make the call fail.
 */
import { cutText, trimmed } from '../../../../base/data/shared/text';
import { failure, toolClass } from '../../main/tool';

const MAX_TITLE_LEN = 60;
const MAX_BODY_LEN = 300;

const DESCRIPTION = `弹出一条桌面通知，有标题和正文。正文最多显示 ${MAX_BODY_LEN} 字，一会儿就消失：要让用户读完整的内容，写在最后的回复里。
【何时用】用户说过“做完通知我”时，或者任务很长、用户可能已经去忙别的了：在最后发一次。
【何时不用】一步就完的小事，或者用户正看着对话。`;

/** Puts a notice on the user's desktop. */
export const NotifyTool = toolClass({
  name: 'notify',
  brief: '弹一条桌面通知。用户说过「做完通知我」时，最后发一次。',
  description: DESCRIPTION,
  inputSchema: {
    type: 'object',
    properties: {
      title: { type: 'string', description: '一句话说明发生了什么' },
      body: { type: 'string', description: '补充说明，如结果摘要或下一步（可选）' },
    },
    required: ['title'],
  },
  implementation: (args, context) => {
    const given = { title: trimmed(args.title), body: trimmed(args.body) };
    // Checked after trimming, so a title of spaces is refused too.
    if (!given.title) return failure('notify 需要非空的 title（通知标题），body 可选');
    const title = truncateText(given.title, MAX_TITLE_LEN);
    const body = truncateText(given.body, MAX_BODY_LEN);
    let delivered = false;
    try {
      const isCut = title !== given.title || body !== given.body;
      // The title is repeated here only if it was cut; a body is included whenever there is one.
      // If only the body was cut, this is the body alone.
      const whole = [title !== given.title && given.title, given.body].filter(Boolean).join('\n\n');
      context.onProgress({ type: 'notify', title, body, ...(isCut && { whole }) });
      // Reached only if the listener returned. A missing listener throws a TypeError above and
      // leaves this false.
      delivered = true;
    } catch (error) {
      console.warn('[NotifyTool] 投递通知事件失败:', error);
    }
    // The mark counts as shown, hence "约": a body of 1371 characters is cut to 300, which leaves
    // 1071. A cut title isn't mentioned in the message.
    const left = given.body.length - body.length;
    const missing = left > 0 ? `，但正文放不下，后面约 ${left} 字用户看不到：请把完整的内容写在最后的回复里` : '';
    return {
      success: true,
      data: { title, body, truncated: title !== given.title || body !== given.body, delivered },
      message: delivered
        ? `已发送桌面通知「${title}」${missing}`
        : `通知内容已生成「${title}」，但当前环境无进度回调，未能投递到桌面`,
    };
  },
});

/** The mark counts as well. */
const truncateText = (text: string, max: number): string => (text.length > max ? cutText(text, max - 1, '…') : text);
