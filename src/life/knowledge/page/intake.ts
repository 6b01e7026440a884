/*
 * Turns what the user brings, be it a link, a text, pictures or the words in the chat's box, into
 * knowledge cards. Every distillation started here goes through announce, which tells of the
 * start, waits for the outcome, tells that too and counts a stored card on the badge. startIntake
 * binds the page's own controls and expects their elements to be in the document, while
 * collectChatText works on the chat's box and doesn't depend on that binding.
 */
import { byId, onClick } from '../../../base/dom/page/elements';
import { clearedWhen } from '../../../base/dom/page/fields';
import { plainAddress } from '../../../base/net/shared/addresses';
import { setBoxText } from '../../../shell/ui/page/conversation/box-text';
import { Dialog } from '../../../shell/ui/page/dialog';
import { showPrompt } from '../../../shell/ui/page/dialogs';
import type { MenuEntry } from '../../../shell/ui/page/item-menu';
import { keepFields } from '../../../shell/ui/page/kept-fields';
import { parseHash } from '../../../shell/ui/page/pages';
import { showToast } from '../../../shell/ui/page/toast';
import { pastedPictures, picturesIn } from '../../../shell/ui/page/transferred-pictures';
import { LIMITS } from '../shared/card';
import { type DistillRunResult, distillNotice } from '../shared/distill-result';
import { detectUrl } from '../shared/links';
import { openCardEditor } from './card-editor';
import { openCardView } from './card-view';
import { runFromFiles, runFromText, runFromUrl } from './distill';
import { bumpNewBadge } from './new-badge';

/**
 * Whitespace alone doesn't count as text to lose. The callbacks look the field up when they run,
 * so they may use textField before its declaration below.
 */
const textDialog = new Dialog('knowledge-text-modal', {
  holdsText: () => textField().value.trim() !== '',
  onLoss: () => {
    textField().value = '';
  },
});
const guide = new Dialog('knowledge-help-modal');
const textField = (): HTMLTextAreaElement => byId('knowledge-text-input', HTMLTextAreaElement)!;

export const ADD_MENU: readonly MenuEntry[] = [
  { label: '手动新建', icon: '#i-pen-line', act: () => openCardEditor('', openCardView) },
  { label: '粘贴链接蒸馏', icon: '#i-link', act: () => void takeLink() },
  { label: '粘贴文字蒸馏', icon: '#i-text', act: () => textDialog.open(textField()) },
  { label: '贴图蒸馏（≤4 张）', icon: '#i-image', act: () => byId('knowledge-files')?.click() },
  { label: '各平台怎么蒸？看对照表', icon: '#i-circle-question-mark', act: () => guide.open() },
];

/** Tells of a distillation as it begins, and what became of it. */
async function announce(run: Promise<DistillRunResult>, notice = '正在蒸馏，完成后告诉你…'): Promise<boolean> {
  showToast(notice, 'info');
  // The work is already under way, as callers pass a running promise. A result that isn't ok is
  // told as well, but leaves the badge alone.
  const result = await run;
  showToast(...distillNotice(result));
  if (result.ok) bumpNewBadge();
  return result.ok;
}

async function takeLink(): Promise<void> {
  const typed = await showPrompt(
    '粘贴链接蒸馏成卡',
    'https://',
    '文章 / 视频链接',
    '公众号文章、博客等普通网页直接蒸；抖音/B站/视频号只收不炼；小红书、微博等抓不到正文，改用截图或复制文字（＋菜单里有对照表）',
  );
  if (!typed) return;
  // An input that is a web address from end to end, with no whitespace in it, is used whole;
  // anything else is searched for a link.
  const address = plainAddress(typed);
  // What applications share is a text with a link in it.
  const link = /^https?:\/\/\S*$/i.test(address) ? address : detectUrl(address);
  if (link) await announce(runFromUrl(link));
  else showToast('请以 http/https 开头', 'warning');
}

async function takeText(): Promise<void> {
  const text = textField().value.trim();
  if (!text) return showToast('先粘贴一段文字', 'warning');
  textDialog.close();
  await clearedWhen(announce(runFromText(text)), [textField()]);
}

function takePictures(files: Iterable<File>): void {
  void announce(runFromFiles([...files]), '正在读图蒸馏，完成后告诉你…');
}

/** Texts of the chat's box of which a card is being made: pressed again, the button would make and pay it twice. */
const collecting = new Set<string>();

/** Makes a card of what stands in the chat's box, unasked: pressing its button was the word. */
export async function collectChatText(): Promise<void> {
  const box = byId('ai-input', HTMLTextAreaElement);
  const typed = box?.value ?? '';
  const text = typed.trim();
  if (!box || !text) return showToast('先在输入框里写点内容，再收进知识库', 'info');
  if (collecting.has(text)) return showToast('正在收，好了会告诉你', 'info');
  // The trimmed text is the key: a second press with only a trailing space added counts as the
  // same, while a different text may run beside it.
  collecting.add(text);
  // The text is released after a failure too, or it would be refused as still running until the
  // page is reloaded.
  const isStored = await announce(runFromText(text)).finally(() => collecting.delete(text));
  // The user may have typed on meanwhile, and a card keeps no more than this.
  if (isStored && box.value === typed && text.length <= LIMITS.source) setBoxText(box, '');
}

function onPaste(event: ClipboardEvent): void {
  // The listener sits on the whole document, so pastes on other pages have to pass. Below, a paste
  // without pictures keeps its normal course, so text can still be pasted.
  if (parseHash().module !== 'knowledge') return;
  const pictures = pastedPictures(event.clipboardData);
  if (pictures.length === 0) return;
  event.preventDefault();
  takePictures(pictures);
}

function takeDropped(board: HTMLElement): void {
  /** Each element under the pointer is entered and left. */
  let depth = 0;
  // Moving from the board onto a child enters the child before the board is left: the depth goes
  // 1, 2, 1, and the mark stays. The floor of 0 absorbs a leave without an enter.
  const show = (change: number): void => {
    depth = Math.max(0, depth + change);
    board.classList.toggle('knowledge-drop', depth > 0);
  };
  const onDrag = (event: DragEvent): void => {
    if (!event.dataTransfer?.types.includes('Files')) return;
    // dragover has no branch below but needs this as well: the browser allows a drop only where
    // dragover was cancelled. Cancelling the drop itself keeps the browser from opening the file.
    event.preventDefault();
    if (event.type === 'dragenter') show(1);
    else if (event.type === 'dragleave') show(-1);
    else if (event.type === 'drop') {
      // No dragleave follows a drop, so the whole depth is taken back at once.
      show(-depth);
      const pictures = picturesIn(event.dataTransfer);
      if (pictures.length > 0) takePictures(pictures);
    }
  };
  for (const type of ['dragenter', 'dragleave', 'dragover', 'drop'] as const) board.addEventListener(type, onDrag);
}

export function startIntake(): void {
  onClick('knowledge-text-ok', takeText);
  keepFields('knowledge-text-modal', [textField()]);
  const chooser = byId('knowledge-files', HTMLInputElement)!;
  chooser.addEventListener('change', () => {
    // takePictures copies the list before it returns, so the reset below can't take files from it.
    // Without that reset, choosing the same file again would fire no change.
    takePictures(chooser.files ?? []);
    chooser.value = '';
  });
  document.addEventListener('paste', onPaste);
  takeDropped(byId('knowledge-content')!);
}
