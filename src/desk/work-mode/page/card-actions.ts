/*
 * Carries out what the user does to cards: adding, deleting, folding, renaming, isolating and
 * highlighting. Changes to existing cards go to `changeNodes` as functions from the old node list
 * to the new one, while the selection and the highlighted chain live in the shared `marks`.
 * Deleting and isolating report success only once the change is kept.
 */
import { byId, el } from '../../../base/dom/page/elements';
import { keeping } from '../../../shell/store/page/keep';
import type { wmNode } from '../../../shell/store/shared/records/desk';
import { showPrompt } from '../../../shell/ui/page/dialogs';
import { showToast } from '../../../shell/ui/page/toast';
import type { ChainMode, Point } from '../shared/graph';
import { connectNodes, deleteNode, isolateNode, updateNode } from '../shared/operations';
import { CARD_SIZE, newTitle } from '../shared/records';
import { freePlace, toCanvas } from '../shared/view';
import { draw, fitView, getView, isInSight, middle, showCard, sizeOf } from './canvas';
import { startEdit } from './edit';
import { marks, startChain } from './marks';
import { addNode, changeNodes, currentNodes, findNode, onProjects, undoOne } from './projects';

const UNDO_TOAST_MS = 3000;
/** So many cards that are added one after the other stand below each other. */
const ROWS = 20;
const CHAIN_TOASTS: Readonly<Record<ChainMode, string>> = {
  down: '已高亮：由它推出的下游节点（Esc 退出）',
  up: '已高亮：推出它的上游节点（Esc 退出）',
  all: '已高亮：全部关联节点（Esc 退出）',
};

/**
 * Takes a point in viewport pixels, such as `middle()`, and gives the top left corner, in canvas
 * units, of a card centred there.
 */
function centredOn(at: Point): Point {
  const { x, y } = toCanvas(getView(), at);
  return { x: x - CARD_SIZE.width / 2, y: y - CARD_SIZE.height / 2 };
}

/** Below the selected card, so that thoughts line up; without one in the middle of what is seen. */
function nextPlace(): Point {
  const selected = findNode(marks.selectedId ?? '');
  // A selected card that is out of sight doesn't count, or the new one could land where nobody
  // looks.
  const wanted = selected && isInSight(selected) ? selected : centredOn(middle());
  const { x, y } = freePlace(currentNodes(), sizeOf, wanted, ROWS);
  return { x, y };
}

/** Its title can be typed at once. */
export function addCard(type: wmNode['type'] = 'text', at?: Point): void {
  const place = at ? centredOn(at) : nextPlace();
  const { id } = addNode({ type, title: newTitle(type), ...place }, getView());
  // Comes after `nextPlace`, which needs the old selection, and before `startEdit`, which draws
  // the card as selected.
  marks.selectedId = id;
  startEdit(id, 'title', { isNew: true });
}

export function addChild(id: string): void {
  const parent = findNode(id);
  if (!parent) return;
  // A parent at y 100 that is 80 high asks for a child at y 220.
  const below = { x: parent.x, y: parent.y + sizeOf(parent).height + 40 };
  const child = addNode({ type: parent.type, ...freePlace(currentNodes(), sizeOf, below, 1) });
  changeNodes((nodes) => connectNodes(nodes, id, child.id));
  showCard(child);
}

/** Its button takes back the newest step: with the next change it goes. */
function showUndoToast(): void {
  // The timer of an older toast runs on, but it closes only its own element, not the new one.
  byId('wm-undo-toast')?.remove();
  const button = el('button', { class: 'btn btn-sm', type: 'button' }, '撤销');
  const toast = el('div', { id: 'wm-undo-toast', class: 'toast success', role: 'status' }, '节点已删除', button);
  // May name `forget` before that is declared, since it runs later: at the next change of the
  // projects or when the time is up.
  const close = (): void => {
    forget();
    toast.remove();
  };
  const forget = onProjects.add(close);
  button.addEventListener('click', undoOne);
  byId('toast-container')?.append(toast);
  setTimeout(close, UNDO_TOAST_MS);
}

export async function deleteCard(id: string): Promise<void> {
  if (!findNode(id)) return;
  if (marks.selectedId === id) marks.selectedId = null;
  if (await keeping(() => changeNodes((nodes) => deleteNode(nodes, id))).kept) showUndoToast();
}

export function toggleCollapsed(id: string): void {
  changeNodes((nodes) => updateNode(nodes, id, { collapsed: !findNode(id)?.collapsed }));
}

/** Picks out a chain of cards, and shows it. */
export function highlight(id: string, mode: ChainMode): void {
  if (!findNode(id)) return;
  // A search dims cards as a chain does, so it ends first. The field is emptied too, because
  // neither assignment updates the other.
  marks.query = '';
  byId('wm-search', HTMLInputElement)!.value = '';
  startChain(id, mode);
  draw();
  // Needs the chain that `startChain` has just set, and fits the view to its cards alone.
  fitView(marks.chain!);
  showToast(CHAIN_TOASTS[mode], 'info');
}

export async function rename(id: string): Promise<void> {
  const before = findNode(id)?.title;
  const title = await showPrompt('重命名节点', before);
  // The updater works on the nodes as they are after the prompt. An empty or unchanged title
  // changes nothing.
  if (title && title !== before) changeNodes((nodes) => updateNode(nodes, id, { title }));
}

export async function isolate(id: string): Promise<void> {
  const { kept } = keeping(() => changeNodes((nodes) => isolateNode(nodes, id)));
  if (await kept) showToast('已断开所有连线，Ctrl+Z 可撤销');
}
