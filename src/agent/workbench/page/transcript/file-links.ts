/*
 * Turns the file names in a reply into links that open the file. Candidates are gathered in three
 * lists, for links, code and plain text, and sent to the main process in one question. The answer
 * has lists in the same order, so the index joins each path to its element. `makeLink` then gives
 * the element its class and its handlers for click and Enter.
 */
import { el } from '../../../../base/dom/page/elements';
import { bridge } from '../../../../shell/bridge/page/bridge';
import { notOk } from '../../../../shell/bridge/shared/failures';
import type { FileMentions, NamedPiece } from '../../../../shell/bridge/shared/types';
import { showToast } from '../../../../shell/ui/page/toast';

const LINK = 'agent-file-link';
const MADE = `a, .${LINK}`;

/** Makes the files that a finished reply names open at a click, and shows its pictures. */
export async function linkFiles(root: HTMLElement, about: Pick<FileMentions, 'folder' | 'changed'>): Promise<void> {
  const links = [...root.querySelectorAll<HTMLElement>('a[title]:not([href])')];
  // Code inside an anchor or a finished link is left out, or one link would end up within another.
  const codes = [...root.querySelectorAll<HTMLElement>('code')].filter((code) => !code.closest(MADE));
  const texts = textsOf(root);
  if (links.length + codes.length + texts.length === 0) return;
  const mentions = {
    ...about,
    links: links.map(({ title }) => title),
    codes: codes.map((code) => code.textContent.trim()),
    texts: texts.map(({ data }) => data),
  };
  const found = await bridge!.ipc.invoke('agent-named-files', mentions).catch((error) => {
    console.warn('[Agent] 查找回复里的文件失败:', error);
  });
  if (!found) return;
  for (const [index, path] of found.codes.entries()) if (path) makeLink(codes[index]!, mentions.codes[index]!, path);
  // A text node is replaced when at least one piece has a path: "see ", "a.ts" and " now" become
  // text, link, text. Otherwise the node stays as it is.
  for (const [index, pieces] of found.texts.entries())
    if (pieces.some(({ path }) => path)) texts[index]!.replaceWith(...pieces.map(pieceNode));
  // These come last and one by one, since each may wait for its picture; code and text are
  // clickable by then.
  for (const [index, path] of found.links.entries()) if (path) await showLinked(links[index]!, path);
}

const pieceNode = ({ text, path }: NamedPiece): Node | string =>
  path ? makeLink(el('span', {}, text), text, path) : text;

async function showLinked(element: HTMLElement, path: string): Promise<void> {
  // Without a picture, or when fetching it fails, the element keeps its text and still becomes a
  // link.
  const source = 'picture' in element.dataset && (await bridge!.ipc.invoke('agent-picture', path).catch(() => null));
  if (source) element.replaceChildren(el('img', { src: source, alt: element.textContent }));
  makeLink(element, element.title, path);
}

/**
 * Gathers the nodes before any is replaced, as replacing them during the walk would disturb the
 * walker. Texts without a dot are passed over, which keeps the question short.
 */
function textsOf(root: HTMLElement): Text[] {
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
  const texts: Text[] = [];
  while (walker.nextNode()) {
    const text = walker.currentNode as Text;
    if (text.data.includes('.') && !text.parentElement?.closest(`code, pre, ${MADE}`)) texts.push(text);
  }
  return texts;
}

function makeLink(element: HTMLElement, name: string, path: string): HTMLElement {
  element.classList.add(LINK);
  element.dataset.filePath = name;
  Object.assign(element, { title: `点击打开：${name}`, tabIndex: 0, role: 'link' });
  const open = (event: Event): void => {
    if (event.defaultPrevented) return;
    event.stopPropagation();
    void openFile(name, path);
  };
  element.addEventListener('click', open);
  // A span or code element has no keyboard behaviour of its own, so Enter is handled here and
  // `tabIndex` lets it take the focus.
  element.addEventListener('keydown', (event) => event.key === 'Enter' && open(event));
  return element;
}

/** The main process decides whether it may be opened. */
async function openFile(name: string, path: string): Promise<void> {
  const answer = await bridge!.ipc.invoke('open-file', path).catch(notOk);
  if (!answer.ok) showToast(`无法打开 ${name}：${answer.error}`, 'error');
}
