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

const DESCRIPTION = `真实的无头浏览器：打开网页、点击链接、填写输入框、滚动、截图，读到的是页面脚本运行之后的内容，也能真正操作网站。
用法：先 navigate 打开网址，会返回页面文字；再用 click 按可见文字（或 CSS 选择器）点击；搜索时用 type 并带上 pressEnter。每一步都会返回最新的页面文字，需要留图时最后 screenshot。
和 web_fetch 的区别：web_fetch 只读静态内容，不能交互；这里是完整的浏览器。
安全限制：银行、支付、登录、邮箱和管理后台类网站不能打开；evaluate 每次都要用户确认。
适用：用户让你打开某个网站看看、在网站里搜索并打开结果，或页面要点击之后才显示内容。浏览器不可用时改用 web_fetch 或 web_search。`;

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
      text: text('click、type、select 的目标：页面上可见的文字（优先）、输入框的占位文字或标签'),
      selector: text('按文字找不到时用 CSS 选择器定位，如 #search、button.submit'),
      input: text('type 必填：要输入的文字'),
      pressEnter: { type: 'boolean', description: '输入后按回车（用于搜索）' },
      direction: { type: 'string', enum: ['down', 'up', 'left', 'right'], description: '滚动方向，默认 down' },
      amount: { type: 'integer', description: '滚动几格，每格约 450 像素，默认 2' },
      value: text('select 必填：要选中的 option 值'),
      key: text('press_key 必填：键名，如 Enter、Escape、Tab、ArrowDown、ArrowUp'),
      acceptDialog: {
        type: 'boolean',
        description: '可选：页面接着弹出确认框时点「确定」。不带就点「取消」，弹出的文字会写在结果里',
      },
      expression: text('evaluate 必填：要在页面里执行的 JavaScript 表达式'),
    },
    required: ['action'],
  },
  receiver: ({ abortSignal }) => manager.addressFor(abortSignal),
  async check(args) {
    // Whether an address may be opened is asked of the network, which waits for the user's yes.
    const isAddress = args.action === 'navigate' && trimmed(args.url);
    const missing = isAddress ? null : await refusalOf(args.action, args, manager);
    if (missing) throw new Error(missing);
  },
  async implementation(args, context) {
    await manager.reapIdle();
    const { action } = args;
    if (action === 'close') {
      await manager.leave(context.abortSignal);
      return { success: true, message: '浏览器已关闭，临时数据已清理' };
    }
    let page: DrivenPage | undefined;
    try {
      const missing = await refusalOf(action, args, manager);
      if (missing) throw new Error(missing);
      page = await manager.pageFor(context.abortSignal);
      context.abortSignal.throwIfAborted();
      page.tab.task = context.abortSignal;
      page.tab.workDir = context.workDir;
      page.tab.acceptsDialogs = args.acceptDialog === true;
      const { message, data } = await act(action, page, args, context, manager);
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
  const needed: Record<string, [field: string, missing: string]> = {
    type: ['input', 'type 需要 input 参数（要输入的文字）'],
    select: ['value', 'select 需要 value 参数（要选中的 option 值）'],
    press_key: ['key', 'press_key 需要 key 参数（如 Enter/Escape/Tab）'],
    evaluate: ['expression', 'evaluate 需要 expression 参数（要在页面里执行的 JavaScript 表达式）'],
  };
  if (action === 'navigate') {
    const url = trimmed(args.url);
    if (!url) return 'navigate 需要 url 参数（要打开的 http/https 网址）';
    const checked = await validateNavigateUrl(url, network);
    return checked.ok ? null : checked.error;
  }
  const [field, missing] = needed[action] ?? [];
  if (field && typeof args[field] !== 'string') return missing!;
  if (action === 'evaluate') pageExpression(trimmed(args.expression));
  const hasTarget = trimmed(args.text) || trimmed(args.selector);
  return ['click', 'type', 'select'].includes(action) && !hasTarget
    ? '定位目标缺失：请提供 text（页面可见文本）或 selector（CSS 选择器）'
    : null;
}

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
      const data = await page.navigate(new URL(trimmed(args.url)).href);
      return { message: data ? `已打开页面：${data.title || data.url}` : '这个网址是一个文件，不是页面', data };
    }
    case 'click':
      return { message: '已点击', data: await page.click({ selector, text }) };
    case 'type': {
      const data = await page.type({ selector, text, input: String(args.input), pressEnter: pressEnter === true });
      return { message: pressEnter === true ? '已输入并回车' : '已输入', data };
    }
    case 'scroll':
      return {
        message: `已向${direction ?? 'down'}滚动`,
        data: await page.scroll(direction ?? undefined, amount ?? undefined),
      };
    case 'select':
      return { message: '已选择', data: await page.select({ selector, text, value: String(args.value) }) };
    case 'press_key':
      return { message: `已按 ${args.key}`, data: await page.pressKey(args.key) };
    case 'evaluate':
      return { message: '脚本已执行', data: { value: await page.evaluate(args.expression) } };
    case 'screenshot':
      return saveScreenshot(page, workDir);
    default: {
      const data = await page.state();
      return { message: `当前页面：${data.url || '(空白)'}`, data: { ...data, channel } };
    }
  }
}

let screenshots = 0;

async function saveScreenshot(page: DrivenPage, workDir: string): Promise<{ message: string; data: unknown }> {
  const name = `shot-${Date.now().toString(36)}-${(++screenshots).toString(36)}.png`;
  const picture = await page.screenshot();
  let path: string;
  try {
    path = join(await browserFolder(workDir), name);
    await writeFile(path, picture);
  } catch (error) {
    throw new Error(`保存截图失败：${errorMessage(error)}`);
  }
  const size = (picture.length / 1024).toFixed(1);
  return { message: `已截图保存：${path}（${size}KB）`, data: { path, sizeBytes: picture.length } };
}
