import { byId, el } from '../../../base/dom/page/elements';
import { keeping } from '../../../shell/store/page/keep';
import type { wmNode } from '../../../shell/store/shared/records/desk';
import { showPrompt } from '../../../shell/ui/page/dialogs';
import { type MenuRow, showItemMenu } from '../../../shell/ui/page/item-menu';
import { showToast } from '../../../shell/ui/page/toast';
import type { ChainMode, Point } from '../shared/graph';
import { connectNodes, deleteNode, isolateNode, updateNode } from '../shared/operations';
import { CARD_SIZE, TYPE_META, WM_COLORS } from '../shared/records';
import { freePlace, toCanvas } from '../shared/view';
import { cardAt, draw, fitView, getView, isInSight, middle, pointOf, sizeOf } from './canvas';
import { startEdit } from './edit';
import { exportProjectPNG } from './export';
import { chooseFiles, choosePicture } from './files';
import { marks, startChain } from './marks';
import { addNode, changeNodes, currentNodes, findNode, redoOne, undoOne } from './projects';
import { IS_COARSE } from './touch';

const UNDO_TOAST_MS = 3000;
/** So many cards that are added one after the other stand below each other. */
const ROWS = 20;
const CHAIN_TOASTS: Readonly<Record<ChainMode, string>> = {
  down: '已高亮：由它推出的下游节点（Esc 退出）',
  up: '已高亮：推出它的上游节点（Esc 退出）',
  all: '已高亮：全部关联节点（Esc 退出）',
};

function centredOn(at: Point): Point {
  const { x, y } = toCanvas(getView(), at);
  return { x: x - CARD_SIZE.width / 2, y: y - CARD_SIZE.height / 2 };
}

/** Below the selected card, so that thoughts line up; without one in the middle of what is seen. */
function nextPlace(): Point {
  const selected = findNode(marks.selectedId ?? '');
  const wanted = selected && isInSight(selected) ? selected : centredOn(middle());
  const { x, y } = freePlace(currentNodes(), sizeOf, wanted, ROWS);
  return { x, y };
}

/** Its title can be typed at once. */
export function addCard(type: wmNode['type'] = 'text', at?: Point): void {
  const place = at ? centredOn(at) : nextPlace();
  const { id } = addNode({ type, title: `新${TYPE_META[type]}节点`, ...place });
  marks.selectedId = id;
  startEdit(id, 'title', { isNew: true });
}

const TYPES = Object.keys(TYPE_META) as wmNode['type'][];
const ICONS = { text: '#i-type', image: '#i-image', file: '#i-file-text' } as const;

/** `at`: where they will stand. */
const addRows = (prefix: string, at?: Point): MenuRow[] =>
  TYPES.filter((type) => type !== 'file' || !IS_COARSE).map((type) => ({
    label: `${prefix}${TYPE_META[type]}节点`,
    icon: ICONS[type],
    act: () => addCard(type, at),
  }));

export function showAddMenu(button: HTMLElement): void {
  showItemMenu(button, addRows(''), 'wm-tb-menu');
}

function addChild(id: string): void {
  const parent = findNode(id);
  if (!parent) return;
  const below = { x: parent.x, y: parent.y + sizeOf(parent).height + 40 };
  const child = addNode({ type: parent.type, ...freePlace(currentNodes(), sizeOf, below, 1) });
  changeNodes((nodes) => connectNodes(nodes, id, child.id));
}

function showUndoToast(): void {
  byId('wm-undo-toast')?.remove();
  const button = el('button', { class: 'btn btn-sm', type: 'button' }, '撤销');
  const toast = el('div', { id: 'wm-undo-toast', class: 'toast success', role: 'status' }, '节点已删除', button);
  button.addEventListener('click', () => {
    undoOne();
    toast.remove();
  });
  byId('toast-container')?.append(toast);
  setTimeout(() => toast.remove(), UNDO_TOAST_MS);
}

export async function deleteCard(id: string): Promise<void> {
  if (!findNode(id)) return;
  if (marks.selectedId === id) marks.selectedId = null;
  if (await keeping(() => changeNodes((nodes) => deleteNode(nodes, id))).kept) showUndoToast();
}

export function toggleCollapsed(id: string): void {
  changeNodes((nodes) => updateNode(nodes, id, { collapsed: !findNode(id)?.collapsed }));
}

function highlight(id: string, mode: ChainMode): void {
  marks.query = '';
  byId('wm-search', HTMLInputElement)!.value = '';
  startChain(id, mode);
  draw();
  fitView(marks.chain!);
  showToast(CHAIN_TOASTS[mode], 'info');
}

async function rename(id: string): Promise<void> {
  const title = await showPrompt('重命名节点', findNode(id)?.title);
  if (title && title !== findNode(id)?.title) changeNodes((nodes) => updateNode(nodes, id, { title }));
}

async function isolate(id: string): Promise<void> {
  const { kept } = keeping(() => changeNodes((nodes) => isolateNode(nodes, id)));
  if (await kept) showToast('已断开所有连线，Ctrl+Z 可撤销');
}

function colorsOf({ id, color }: wmNode): MenuRow {
  const now = color ?? 'none';
  const paint = (key: (typeof WM_COLORS)[number]['key']): void => {
    if (key !== now) changeNodes((nodes) => updateNode(nodes, id, { color: key === 'none' ? undefined : key }));
  };
  const swatches = WM_COLORS.map(({ key, ...look }) => ({ ...look, checked: key === now, act: () => paint(key) }));
  return { title: '节点颜色', swatches };
}

function typeRows({ id, type }: wmNode): MenuRow[] {
  const retype = (to: wmNode['type']): void => {
    if (to !== type) changeNodes((nodes) => updateNode(nodes, id, { type: to }));
  };
  return TYPES.map((to) => ({ label: TYPE_META[to], icon: ICONS[to], checked: to === type, act: () => retype(to) }));
}

function contentRows({ id, type, content }: wmNode): MenuRow[] {
  if (!content || type === 'text') return [];
  if (type === 'image')
    return ['line', { label: '更换图片', icon: '#i-image-plus', act: () => void choosePicture(id) }];
  return [
    'line',
    { label: '更换文件', icon: '#i-file-text', act: () => void chooseFiles(id) },
    { label: '添加文件', icon: '#i-file-plus', act: () => void chooseFiles(id, true) },
  ];
}

const chainRows = ({ id, collapsed }: wmNode): MenuRow[] => [
  { label: collapsed ? '展开节点' : '折叠节点', act: () => toggleCollapsed(id) },
  { label: '顺着看：由它推出 ↓', title: '顺着连线方向：这个想法推出了什么', act: () => highlight(id, 'down') },
  { label: '逆着看：从哪来 ↑', title: '逆着连线方向：它是从哪来的', act: () => highlight(id, 'up') },
  { label: '高亮：全部关联', act: () => highlight(id, 'all') },
  { label: '添加子节点', act: () => addChild(id) },
  { label: '断开所有连线', act: () => void isolate(id) },
];

const deletion = (id: string): MenuRow => ({
  label: '删除节点',
  icon: '#i-trash-2',
  danger: true,
  act: () => void deleteCard(id),
});

/** Of a card's "⋯": how it looks and what stands on it. A touch screen has no other menu for it. */
export function showNodeMenu(button: HTMLElement, id: string): void {
  const rows = (): MenuRow[] => {
    const node = findNode(id);
    if (!node) return [];
    const isWritable = node.type === 'text' && !node.collapsed;
    const edit = { label: '编辑内容', icon: '#i-pencil', act: () => startEdit(id, 'content') };
    const others = IS_COARSE
      ? [{ label: '重命名', icon: '#i-pencil', act: () => void rename(id) }, ...chainRows(node)]
      : [];
    return [...typeRows(node), 'line', colorsOf(node), 'line', ...(isWritable ? [edit] : []), ...others, deletion(id)];
  };
  showItemMenu(button, rows, 'wm-node-menu');
}

function showNodeContextMenu(event: MouseEvent, id: string): void {
  const rows = (): MenuRow[] => {
    const node = findNode(id);
    if (!node) return [];
    const renaming = { label: '节点重命名', act: () => void rename(id) };
    const changes = [...contentRows(node), 'line' as const, renaming, ...chainRows(node)];
    return [...typeRows(node), ...changes, 'line', colorsOf(node), 'line', deletion(id)];
  };
  showItemMenu(event, rows, 'wm-context-menu');
}

function showCanvasMenu(event: MouseEvent): void {
  const fit = { label: '适应视图', icon: '#i-scan', act: () => fitView() };
  const rows = [...addRows('添加', pointOf(event)), 'line' as const, fit];
  showItemMenu(event, rows, 'wm-context-menu');
}

export function onContextMenu(event: MouseEvent): void {
  if ((event.target as Element).closest('.wm-editing, #wm-toolbar')) return;
  const id = cardAt(event);
  if (id) showNodeContextMenu(event, id);
  else showCanvasMenu(event);
}

export function toggleFullscreen(isOn?: boolean): void {
  document.body.classList.toggle('wm-fullscreen', isOn);
  requestAnimationFrame(() => fitView());
}

export function showMoreMenu(button: HTMLElement): void {
  const rows: MenuRow[] = [
    { label: '适应视图（Ctrl+R）', icon: '#i-scan', act: () => fitView() },
    ...(IS_COARSE ? [] : [{ label: '全屏工作', icon: '#i-expand', act: () => toggleFullscreen() }]),
    'line',
    { label: '撤销（Ctrl+Z）', icon: '#i-undo-2', act: () => undoOne() || showToast('没有可撤销的操作', 'info') },
    { label: '重做（Ctrl+Shift+Z）', icon: '#i-redo-2', act: () => redoOne() || showToast('没有可重做的操作', 'info') },
    'line',
    { label: '导出 PNG 图片', icon: '#i-download', act: () => void exportProjectPNG() },
  ];
  showItemMenu(button, rows, 'wm-tb-menu');
}
