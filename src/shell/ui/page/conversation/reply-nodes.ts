import { copyText } from '../../../../base/dom/page/clipboard';
import { el, svg } from '../../../../base/dom/page/elements';
import { safeMarkdownNodes } from '../markdown';
import { showToast } from '../toast';

/** A reply's Markdown, ready for the page. */
export function replyNodes(text: string): DocumentFragment | Text {
  try {
    const nodes = safeMarkdownNodes(text, { breaks: true });
    for (const code of nodes.querySelectorAll('pre')) codeFrame(code);
    return nodes;
  } catch (error) {
    console.warn('[conversation] 渲染失败，按纯文本显示:', error);
    return document.createTextNode(text);
  }
}

/** Puts code, where it stands, into a frame with a button that copies it. */
export function codeFrame(code: HTMLPreElement): HTMLElement {
  const frame = el('div', { class: 'ai-code' });
  const icon = svg('svg', { class: 'icon' }, svg('use', { href: '#i-copy' }));
  const button = el(
    'button',
    { class: 'icon-btn btn-sm', type: 'button', title: '复制代码', 'aria-label': '复制代码' },
    icon,
  );
  code.replaceWith(frame);
  frame.append(code, button);
  return frame;
}

/** One listener for the buttons of all code blocks. */
export function copyCodeOnClick(list: HTMLElement): void {
  list.addEventListener('click', async ({ target }) => {
    const frame = (target as Element).closest('.ai-code > button')?.parentElement;
    const code = frame?.querySelector('pre')?.textContent;
    if (code && (await copyText(code.replace(/\n$/, '')))) showToast('已复制');
  });
}
