import { el } from '../../../../base/dom/page/elements';
import { bridge } from '../../../../shell/bridge/page/bridge';
import { notOk } from '../../../../shell/bridge/shared/failures';
import { showToast } from '../../../../shell/ui/page/toast';
import { isFileName, pathInWorkspace, splitByFileNames } from '../../shared/file-names';
import { workspace } from '../workspace/workspace';

const LINK = 'agent-file-link';

/** Makes the files that a finished reply names open at a click. */
export function linkFiles(root: HTMLElement): void {
  for (const code of root.querySelectorAll<HTMLElement>('code')) {
    const name = code.textContent.trim();
    if (isFileName(name) && !code.closest(`a, .${LINK}`)) makeLink(code, name);
  }
  for (const text of textsOf(root)) {
    const pieces = splitByFileNames(text.data);
    if (!pieces.some(({ isFile }) => isFile)) continue;
    text.replaceWith(
      ...pieces.map((piece) => (piece.isFile ? makeLink(el('span', {}, piece.text), piece.text) : piece.text)),
    );
  }
}

function textsOf(root: HTMLElement): Text[] {
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
  const texts: Text[] = [];
  while (walker.nextNode()) {
    const text = walker.currentNode as Text;
    if (!text.parentElement?.closest(`a, code, pre, .${LINK}`)) texts.push(text);
  }
  return texts;
}

function makeLink(element: HTMLElement, name: string): HTMLElement {
  element.classList.add(LINK);
  element.dataset.filePath = name;
  Object.assign(element, { title: `点击打开：${name}`, tabIndex: 0, role: 'link' });
  const open = (event: Event): void => {
    if (event.defaultPrevented) return;
    event.stopPropagation();
    void openFile(name);
  };
  element.addEventListener('click', open);
  element.addEventListener('keydown', (event) => event.key === 'Enter' && open(event));
  return element;
}

/** The main process decides whether it may be opened. */
async function openFile(name: string): Promise<void> {
  const answer = await bridge!.ipc.invoke('open-file', pathInWorkspace(name, workspace.path)).catch(notOk);
  if (!answer.ok) showToast(`无法打开 ${name}：${answer.error}`, 'error');
}
