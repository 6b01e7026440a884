/*
 * Runs one browser action per call for an agent and answers with a message plus what the page
 * shows. A call's arguments go through refusalOf twice, first in check and again in
 * implementation, before the manager hands out a DrivenPage and act picks the page method for the
 * action. The call's abort signal, work folder and dialog choice are put on the page's tab before
 * act starts, because the page reads them from there while it works. Errors raised from the second
 * refusalOf onwards become a failure result that still carries the tab's notes.
 */
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { errorMessage, type JsonRecord } from '../../../../base/data/shared/objects';
import { trimmed } from '../../../../base/data/shared/text';
import type { ToolContext } from '../../main/context';
import { failure, toolClass } from '../../main/tool';
import { type BrowserManager, browserManager } from './browser-manager';
import { browserFolder } from './downloads';
import type { DrivenPage } from './driven-page';
import { pageExpression } from './page-expression';
import { validateNavigateUrl } from './url-guard';

/**
 * The JSON examples use the property names of inputSchema and the action names of ACTIONS, so
 * renaming either means changing this text as well.
 */
const DESCRIPTION = `真实的浏览器（在后台运行，没有窗口）：打开网页、点击、填表、滚动、截图，读到的是脚本运行之后的页面。一次调用做一步。
先 {"action":"navigate","url":"https://…"}，结果里是整页文字，能操作的东西带着标记：
  姓名 [e5 输入框]  证件 [e6 下拉框＝身份证；可选 护照/军官证]  城市 [e7 点选框]请选择  [e8 勾选框] 同意  [e9 按钮]提交  [e10]首页
再按标记操作，selector 写 ref= 加编号：
  {"action":"type","selector":"ref=e5","input":"小满"}
  {"action":"select","selector":"ref=e6","value":"护照"}
  {"action":"click","selector":"ref=e9"}
标记里＝后面是现在的内容，✓ 是已选中；只有编号的（[e10]）是链接或别的能点的文字。点选框、页面自己画的日历要先 click 点开，再点出现的选项。
每一步之后只列出变了的地方，没列出的标记照旧能用；要重看整页用 state。页面换了就用新标记。
打不开的：本机和局域网的地址（localhost、127.0.0.1、192.168.…，本机网页用 bash 的 curl 看），银行、支付、登录、邮箱和管理后台类网站。只要读静态文章，用 web_fetch 更快。`;

/**
 * Feeds the enum of the input schema. A name added here without its own case in act falls through
 * to the default there and behaves like state.
 */
const ACTIONS = [
  'navigate',
  'state',
  'click',
  'type',
  'scroll',
  'select',
  'press_key',
  'evaluate',
  'screenshot',
  'close',
];

/**
 * The const assertion keeps the type as the literal 'string' instead of widening it, as a schema
 * type expects.
 */
const text = (description: string) => ({ type: 'string', description }) as const;

/** Drives a browser, one action a call. */
export const BrowserTool = toolClass((manager: BrowserManager = browserManager) => ({
  name: 'browser',
  description: DESCRIPTION,
  inputSchema: {
    type: 'object',
    properties: {
      action: { type: 'string', enum: ACTIONS, description: '要做的操作' },
      url: text('navigate 必填：http 或 https 网址'),
      text: text('没有标记时，用可见的文字、占位文字或标签说明目标'),
      selector: text('click、type、select 的目标：标记，如 ref=e12；也可以是 CSS 选择器'),
      input: text('type 必填：要输入的文字'),
      pressEnter: { type: 'boolean', description: '输入后按回车（用于搜索）' },
      direction: { type: 'string', enum: ['down', 'up', 'left', 'right'], description: '滚动方向，默认 down' },
      amount: { type: 'integer', description: '滚动几格，每格约半屏，默认 2' },
      value: text('select 必填：要选的那一项'),
      key: text('press_key 必填：键名，如 Enter、Escape、Tab、ArrowDown、ArrowUp'),
      acceptDialog: {
        type: 'boolean',
        description: '页面弹出确认框时点「确定」；不带就点「取消」。弹出的文字会写在结果里',
      },
      expression: text('evaluate 必填：要在页面里执行的 JavaScript 表达式，每次都要用户确认'),
    },
    required: ['action'],
  },
  receiver: ({ abortSignal }) => manager.addressFor(abortSignal),
  // Gives the words of the marked element that the call points at, looked up in the page text read
  // last. It is "" when no page is open or when the target holds no mark number, for instance a
  // plain CSS selector.
  async targetName(args, { abortSignal }) {
    return (await manager.openPage(abortSignal))?.wordsOf(args) ?? '';
  },
  // Reports argument mistakes by throwing. A navigate with an address passes here unexamined and
  // is looked at in implementation instead.
  async check(args) {
    // Whether an address may be opened is asked of the network, which waits for the user's yes.
    const isAddress = args.action === 'navigate' && trimmed(args.url);
    // A navigate whose url is blank still goes to refusalOf, which answers that the parameter is
    // missing before it reaches the network.
    const missing = isAddress ? null : await refusalOf(args.action, args, manager);
    if (missing) throw new Error(missing);
  },
  async implementation(args, context) {
    await manager.reapIdle();
    const { action } = args;
    // Handled ahead of refusalOf and pageFor, so closing doesn't ask for a page first.
    if (action === 'close') {
      await manager.leave(context.abortSignal);
      return { success: true, message: '浏览器已关闭，临时数据已清理' };
    }
    // Declared outside the try so that the catch can add the tab's notes. It is still undefined
    // when refusalOf turns the call down, and then the message stands alone.
    let page: DrivenPage | undefined;
    try {
      // Not a mere repeat of check: for navigate this is where validateNavigateUrl decides on the
      // address, and it has to come before pageFor.
      const missing = await refusalOf(action, args, manager);
      if (missing) throw new Error(missing);
      page = await manager.pageFor(context.abortSignal);
      // The task may have been aborted while the page was being fetched. Stopping here keeps a
      // dead signal from being put on the tab.
      context.abortSignal.throwIfAborted();
      // DrivenPage compares this signal with the one it last reported to. The same signal on the
      // same page gets only the changes, a different one gets the page text afresh.
      page.tab.task = context.abortSignal;
      page.tab.workDir = context.workDir;
      // Set anew on each call, so consent given for one action doesn't carry over to the next.
      // Only a real true counts; the string "true" means no.
      page.tab.acceptsDialogs = args.acceptDialog === true;
      // act runs synchronously up to its first await, so the tab fields above must be set before
      // this call. The promise is kept on the tab before it is awaited, which makes it visible
      // there while the action is still running.
      const acting = act(action, page, args, context, manager);
      page.tab.acting = acting;
      const { message, data } = await acting;
      // The notes are taken after the action has ended, so those it caused are included. With one
      // note, "已点击" becomes "已点击。" followed by that note.
      return { success: true, message: withNotes(message, page), data };
    } catch (error) {
      return failure(withNotes(errorMessage(error), page));
    }
  },
}));

/** With what the page said in dialogs, and what else happened unseen. */
const withNotes = (message: string, page?: DrivenPage): string =>
  [message, ...(page?.tab.takeNotes() ?? [])].join('。');

/** What is wrong with a call, before the browser starts for it. */
async function refusalOf(action: string, args: JsonRecord, { network }: BrowserManager): Promise<string | null> {
  // Maps an action to the one string field it can't do without. Actions that have no entry skip
  // the field check below.
  const needed: Record<string, [field: string, missing: string]> = {
    type: ['input', 'type 需要 input 参数（要输入的文字）'],
    select: ['value', 'select 需要 value 参数（要选中的 option 值）'],
    press_key: ['key', 'press_key 需要 key 参数（如 Enter/Escape/Tab）'],
    evaluate: ['expression', 'evaluate 需要 expression 参数（要在页面里执行的 JavaScript 表达式）'],
  };
  if (action === 'navigate') {
    const url = trimmed(args.url);
    if (!url) return 'navigate 需要 url 参数（要打开的 http/https 网址）';
    // Only a result that isn't ok gives text; null means that nothing stands against the call.
    const checked = await validateNavigateUrl(url, network);
    return checked.ok ? null : checked.error;
  }
  const [field, missing] = needed[action] ?? [];
  // Tests the type, not the content: input "" passes, while the number 5 or a left out field is
  // refused.
  if (field && typeof args[field] !== 'string') return missing!;
  // The result is dropped, since only a throw matters here. It reaches the caller like the
  // returned messages do, because both callers turn those into errors. DrivenPage.evaluate builds
  // the expression again when it runs it.
  if (action === 'evaluate') pageExpression(trimmed(args.expression));
  // Either of the two is enough. Scrolling and key presses need no target and get null below.
  const hasTarget = trimmed(args.text) || trimmed(args.selector);
  return ['click', 'type', 'select'].includes(action) && !hasTarget
    ? '定位目标缺失：请提供 text（页面可见文本）或 selector（CSS 选择器）'
    : null;
}

/**
 * Relies on refusalOf having accepted the same arguments. Without that, String(args.input) would
 * type the word "undefined" into a field.
 */
async function act(
  action: string,
  page: DrivenPage,
  args: JsonRecord,
  { workDir }: ToolContext,
  { channel }: BrowserManager,
): Promise<{ message: string; data: unknown }> {
  const { selector, text, pressEnter, direction, amount } = args;
  switch (action) {
    case 'navigate': {
      // Going through URL gives the normalized form, with a lower-case host and a root slash where
      // the path is empty. DrivenPage also keeps this address as the one asked for, against which
      // it judges where the page leads next.
      const data = await page.navigate(new URL(trimmed(args.url)).href);
      // data is null when the address turned out to be a file. A page with an empty title is named
      // by its address.
      return { message: data ? `已打开页面：${data.title || data.url}` : '这个网址是一个文件，不是页面', data };
    }
    case 'click':
      return { message: '已点击', data: await page.click({ selector, text }) };
    case 'type': {
      const data = await page.type({ selector, text, input: String(args.input), pressEnter: pressEnter === true });
      return { message: pressEnter === true ? '已输入并回车' : '已输入', data };
    }
    case 'scroll':
      // Null becomes undefined so that scroll's parameter defaults, down and 2, apply. There the
      // amount is held between 1 and 20 notches of 450 pixels: 30 scrolls 9000 pixels, -3 scrolls
      // 450, and 0 counts as 2.
      return {
        message: `已向${direction ?? 'down'}滚动`,
        data: await page.scroll(direction ?? undefined, amount ?? undefined),
      };
    case 'select':
      return { message: '已选择', data: await page.select({ selector, text, value: String(args.value) }) };
    case 'press_key':
      // A key of spaces alone gets past refusalOf, as it is a string, but pressKey trims it and
      // throws.
      return { message: `已按 ${args.key}`, data: await page.pressKey(args.key) };
    case 'evaluate':
      return { message: '脚本已执行', data: { value: await page.evaluate(args.expression) } };
    case 'screenshot':
      return saveScreenshot(page, workDir);
    // Serves state and any other name without a case above. It acts on nothing, reads the whole
    // page and adds the manager's channel to the data.
    default: {
      const data = await page.state();
      return { message: `当前页面：${data.url || '(空白)'}`, data: { ...data, channel } };
    }
  }
}

/**
 * Shared by all tasks in this process, so two screenshots taken within the same millisecond still
 * get different names.
 */
let screenshots = 0;

async function saveScreenshot(page: DrivenPage, workDir: string): Promise<{ message: string; data: unknown }> {
  // Both numbers are in base 36: the first picture ends in "-1", the thirty-sixth in "-10".
  const name = `shot-${Date.now().toString(36)}-${(++screenshots).toString(36)}.png`;
  // Stays outside the try because page.screenshot words its own errors. Only trouble with the
  // folder or the writing is reported as a failure to save.
  const picture = await page.screenshot();
  let path: string;
  try {
    // browserFolder creates the folder if needed and throws when it is a link to somewhere else,
    // so nothing is written in that case.
    path = join(await browserFolder(workDir), name);
    await writeFile(path, picture);
  } catch (error) {
    throw new Error(`保存截图失败：${errorMessage(error)}`);
  }
  // For the message only, rounded to one decimal: 2560 bytes read as 2.5. The data carries the
  // exact count.
  const size = (picture.length / 1024).toFixed(1);
  return {
    message: `已截图保存：${path}（${size}KB）`,
    data: { path, sizeBytes: picture.length, url: page.tab.page.url() },
  };
}
