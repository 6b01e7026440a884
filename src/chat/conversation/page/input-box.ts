import { cutText } from '../../../base/data/shared/text';
import { byId } from '../../../base/dom/page/elements';
import { Store } from '../../../shell/store/page/store';
import { interruptQueue } from './chat-state';

const DRAFT_LENGTH = 10_000;
const DRAFT_PAUSE_MS = 800;
const PLACEHOLDERS = [
  '试试说「今天喝咖啡花了 35 元」，我帮你记账',
  '说「明天下午三点交方案」，我会放进你的任务里',
  '这个月花得怎么样？问我一声就帮你算',
  '晚上睡不着的话，跟我聊聊今天发生了什么',
  '选中我回复里的一段话，可以引用它接着聊',
  '输入 @quick 买牛奶，能快速记一条待办',
  '说「帮我写今天的日记」，我来替你动笔',
  '「我的学习目标进展如何？」——随时可以这样问',
  '心情不好的时候直接说，我在听',
  '说「给我本周回顾」，我帮你把这一周整理一遍',
  'Shift+Enter 换行，Enter 直接发送',
  '写到一半的内容，刷新页面也不会丢',
  '重要的事可以让我记住，比如「记住我喜欢乌龙茶」',
] as const;

export const inputBox = (): HTMLTextAreaElement | null => byId('ai-input', HTMLTextAreaElement);

/** As if typed: whoever listens to the box hears of it. */
export function setInputText(text: string): void {
  const field = inputBox();
  if (!field) return;
  field.value = text;
  field.dispatchEvent(new Event('input', { bubbles: true }));
}

/** Puts text that didn't go out behind what stands in the box. */
export function giveBack(text: string): void {
  const typed = inputBox()?.value.trim();
  setInputText(typed ? `${typed}\n${text}` : text);
}

/** Replaces the whole text in a way that the user can undo. */
export function suggestText(text: string): void {
  const field = inputBox();
  if (!field) return;
  field.focus();
  field.select();
  document.execCommand('insertText', false, text);
}

let draftTimer: ReturnType<typeof setTimeout> | undefined;

export function saveDraftSoon(): void {
  clearTimeout(draftTimer);
  draftTimer = setTimeout(saveDraft, DRAFT_PAUSE_MS);
}

/** All that was typed and hasn't gone out: after a restart it stands in the box again. */
export function saveDraft(): void {
  clearTimeout(draftTimer);
  const unsent = [inputBox()?.value ?? '', ...interruptQueue].filter(Boolean).join('\n');
  if (unsent) void Store.save('aiInputDraft', cutText(unsent, DRAFT_LENGTH));
  else if (Store.load('aiInputDraft') !== undefined) void Store.invalidate('aiInputDraft');
}

let lastPlaceholder = -1;

/** Never the same twice running. */
function rotatePlaceholder(field: HTMLTextAreaElement): void {
  if (field.value) return;
  const drawn = Math.floor(Math.random() * PLACEHOLDERS.length);
  lastPlaceholder = drawn === lastPlaceholder ? (drawn + 1) % PLACEHOLDERS.length : drawn;
  field.placeholder = PLACEHOLDERS[lastPlaceholder]!;
}

export function initInputBox(field: HTMLTextAreaElement): void {
  const draft = Store.load('aiInputDraft');
  if (typeof draft === 'string' && !field.value) field.value = cutText(draft, DRAFT_LENGTH);
  rotatePlaceholder(field);
  field.addEventListener('focus', ({ relatedTarget }) => {
    // A click elsewhere in the chat only borrows the focus.
    const isBack = relatedTarget instanceof Element && relatedTarget.closest('#ai-module');
    if (!isBack) rotatePlaceholder(field);
  });
  field.addEventListener('input', saveDraftSoon);
}
