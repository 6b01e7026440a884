import { parseHash } from '../../../shell/ui/page/pages';
import { showToast } from '../../../shell/ui/page/toast';
import { pastedPictures } from '../../../shell/ui/page/transferred-pictures';
import { QUICK_COMMANDS } from '../shared/quick-commands';
import { chatState, stopAIStream } from './chat-state';
import { sendRefusal } from './configuration';
import { isGuidedIn } from './guided-talk';
import { composer, initInputBox, inputBox, quotes, setInputText } from './input-box';
import { queueAIInterrupt } from './interrupts';
import { bindLinkBar, offerLink } from './link-bar';
import { sendMessage } from './sending';
import { bindTips } from './tips';
import { initSearchToggle } from './web-search';

/** Enter, or the one button beside the box. */
function onPrimaryAction(): void {
  const { text } = composer;
  if (!chatState._aiStreaming || (text && isGuidedIn('chat'))) sendTyped(text);
  else if (text) queueAIInterrupt(text);
  else if (quotes.items.length > 0) showToast('已挂起引用，将随下一条消息发出；如需停止请先移除引用', 'warning');
  else stopAIStream();
}

/** What can't go out stays in the box. */
function sendTyped(text: string): void {
  if (!text || offerLink(text)) return;
  const refusal = sendRefusal();
  if (refusal) {
    showToast(refusal, 'warning');
    return;
  }
  setInputText('');
  void sendMessage(text);
  composer.saveDraft();
}

/** Unless a dialog or another field has the keys. */
function returnToBox(): void {
  if (!document.querySelector('.modal.show') && !document.activeElement?.matches('input, textarea, select'))
    composer.box.focus({ preventScroll: true });
}

/**
 * Whoever starts to type on the page, wherever the focus is, means the box. An input method needs to be there before
 * the first key, or that one stays a letter: so the focus returns already after every click.
 */
function typeAnywhere(): void {
  const onClick = ({ detail, target }: MouseEvent): void => {
    const byMouse = detail > 0;
    const inChat = (target as Element).closest('#ai-module, [data-sub-panel="ai"], #ai-ctx-menu');
    if (byMouse && inChat && getSelection()?.isCollapsed) returnToBox();
  };
  document.addEventListener('click', onClick);
  document.addEventListener('dblclick', onClick);
  document.addEventListener('keydown', ({ key, keyCode, ctrlKey, metaKey, altKey }) => {
    const types = (key.length === 1 && key !== ' ') || keyCode === 229;
    if (types && !ctrlKey && !metaKey && !altKey && parseHash().module === 'ai') returnToBox();
  });
}

function explainPictures({ clipboardData }: ClipboardEvent): void {
  if (pastedPictures(clipboardData).length > 0)
    showToast('我在这里看不了图片。到 Agent 页粘贴，那边能看', 'info', 5000);
}

export function initComposer(): void {
  initInputBox(inputBox()!, onPrimaryAction);
  composer.box.addEventListener('paste', explainPictures);
  bindLinkBar(onPrimaryAction);
  bindTips();
  void initSearchToggle();
  typeAnywhere();
  for (const button of document.querySelectorAll<HTMLElement>('[data-quick-command]')) {
    const request = QUICK_COMMANDS[button.dataset.quickCommand!]!;
    button.onclick = () => sendMessage(request);
  }
}
