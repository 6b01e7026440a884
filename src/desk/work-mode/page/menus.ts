/*
 * Builds and opens the menus of the work mode: for adding cards, for a single card, for the bare
 * canvas and for the toolbar. Small builders turn a card into rows, and the two card menus put
 * them together in different orders. Those menus pass a function that looks the card up by its id,
 * while the others pass a finished list. Rows act through changeNodes or through the actions of
 * other modules, and IS_COARSE decides which of them a touch device gets.
 */
import type { wmNode } from '../../../shell/store/shared/records/desk';
import { type MenuRow, showItemMenu } from '../../../shell/ui/page/item-menu';
import { showToast } from '../../../shell/ui/page/toast';
import type { Point } from '../shared/graph';
import { retypeNode, updateNode } from '../shared/operations';
import { TYPE_META, WM_COLORS } from '../shared/records';
import { cardAt, fitView, pointOf } from './canvas';
import { addCard, addChild, deleteCard, highlight, isolate, rename, toggleCollapsed } from './card-actions';
import { startEdit } from './edit';
import { exportProjectPNG } from './export';
import { chooseFiles, choosePicture } from './files';
import { changeNodes, findNode, redoOne } from './projects';
import { IS_COARSE } from './touch';
import { undoLast } from './undo';

/**
 * The order of the keys in TYPE_META is the order of the rows.
 */
const TYPES = Object.keys(TYPE_META) as wmNode['type'][];
const ICONS = { text: '#i-type', image: '#i-image', file: '#i-file-text' } as const;

/** `at`: where they will stand. */
const addRows = (prefix: string, at?: Point): MenuRow[] =>
  TYPES.filter((type) => type !== 'file' || !IS_COARSE).map((type) => ({
    label: `${prefix}${TYPE_META[type]}节点`,
    icon: ICONS[type],
    act: () => addCard(type, at),
  }));

/**
 * Passes no point, so where the new card stands is left to addCard.
 */
export function showAddMenu(button: HTMLElement): void {
  showItemMenu(button, addRows(''), 'wm-tb-menu');
}

function colorsOf({ id, color }: wmNode): MenuRow {
  const now = color ?? 'none';
  const paint = (key: (typeof WM_COLORS)[number]['key']): void => {
    // Choosing the present colour changes nothing. 'none' exists only in the menu: a card without
    // colour holds undefined, which `now` turns back into 'none' so that its swatch is checked.
    if (key !== now) changeNodes((nodes) => updateNode(nodes, id, { color: key === 'none' ? undefined : key }));
  };
  const swatches = WM_COLORS.map(({ key, ...look }) => ({ ...look, checked: key === now, act: () => paint(key) }));
  return { title: '节点颜色', swatches };
}

function typeRows({ id, type }: wmNode): MenuRow[] {
  const retype = (to: wmNode['type']): void => {
    // The checked row does nothing, which spares a change that would leave the card as it was.
    if (to !== type) changeNodes((nodes) => retypeNode(nodes, id, to));
  };
  return TYPES.map((to) => ({ label: TYPE_META[to], icon: ICONS[to], checked: to === type, act: () => retype(to) }));
}

/**
 * Only for image and file cards that already hold something. The rows bring their own leading
 * 'line', so an empty result leaves no doubled separator in the context menu.
 */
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

/**
 * The label for renaming comes from the caller, because the two card menus word it differently.
 */
const cardRows = ({ id, collapsed }: wmNode, renaming: string): MenuRow[] => [
  { label: renaming, icon: '#i-pencil', act: () => void rename(id) },
  {
    label: collapsed ? '展开节点' : '折叠节点',
    icon: collapsed ? '#i-chevron-down' : '#i-chevron-right',
    act: () => toggleCollapsed(id),
  },
  {
    label: '顺着看：由它推出 ↓',
    icon: '#i-corner-right-down',
    title: '顺着连线方向：这个想法推出了什么',
    act: () => highlight(id, 'down'),
  },
  {
    label: '逆着看：从哪来 ↑',
    icon: '#i-corner-left-up',
    title: '逆着连线方向：它是从哪来的',
    act: () => highlight(id, 'up'),
  },
  { label: '高亮：全部关联', icon: '#i-network', act: () => highlight(id, 'all') },
  { label: '添加子节点', icon: '#i-plus', act: () => addChild(id) },
  { label: '断开所有连线', icon: '#i-unlink', act: () => void isolate(id) },
];

const deletion = (id: string): MenuRow => ({
  label: '删除节点',
  icon: '#i-trash-2',
  danger: true,
  act: () => void deleteCard(id),
});

/** Of a card's "⋯": how it looks and what stands on it. A touch screen has no other menu for it. */
export function showNodeMenu(button: HTMLElement, id: string): void {
  // A function instead of a list: each call reads the card's present type, colour and folding. For
  // a card that is gone it gives no rows.
  const rows = (): MenuRow[] => {
    const node = findNode(id);
    if (!node) return [];
    // Only an unfolded text card offers its content for typing.
    const isWritable = node.type === 'text' && !node.collapsed;
    const edit = { label: '编辑内容', icon: '#i-type', act: () => startEdit(id, 'content') };
    // With a mouse, these card rows are in the context menu, so they are added here for touch
    // alone.
    const others = [...(isWritable ? [edit] : []), ...(IS_COARSE ? cardRows(node, '重命名') : [])];
    return [...typeRows(node), 'line', colorsOf(node), 'line', ...others, deletion(id)];
  };
  showItemMenu(button, rows, 'wm-node-menu');
}

function showNodeContextMenu(event: MouseEvent, id: string): void {
  const rows = (): MenuRow[] => {
    const node = findNode(id);
    if (!node) return [];
    const others = [...contentRows(node), 'line' as const, ...cardRows(node, '节点重命名')];
    return [...typeRows(node), ...others, 'line', colorsOf(node), 'line', deletion(id)];
  };
  showItemMenu(event, rows, 'wm-context-menu');
}

function showCanvasMenu(event: MouseEvent): void {
  const fit = { label: '适应视图', icon: '#i-scan', act: () => fitView() };
  // The point is worked out as the menu opens, so a new card goes where the click was, not where
  // the row is chosen.
  const rows = [...addRows('添加', pointOf(event)), 'line' as const, fit];
  showItemMenu(event, rows, 'wm-context-menu');
}

export function onContextMenu(event: MouseEvent): void {
  // Returns without touching the event, which leaves the browser's own menu to text being edited
  // and to the toolbar.
  if ((event.target as Element).closest('.wm-editing, #wm-toolbar')) return;
  const id = cardAt(event);
  if (id) showNodeContextMenu(event, id);
  else showCanvasMenu(event);
}

/**
 * Without an argument the class is flipped; true sets it and false removes it, whatever it was
 * before.
 */
export function toggleFullscreen(isOn?: boolean): void {
  document.body.classList.toggle('wm-fullscreen', isOn);
  // Waits for the next frame, so that the view is fitted after the class has been changed and not
  // in the same step.
  requestAnimationFrame(() => fitView());
}

export function showMoreMenu(button: HTMLElement): void {
  // Undo and redo return something falsy when there is nothing to do, and only then does the toast
  // appear.
  const rows: MenuRow[] = [
    { label: '适应视图（Ctrl+R）', icon: '#i-scan', act: () => fitView() },
    ...(IS_COARSE ? [] : [{ label: '全屏工作', icon: '#i-expand', act: () => toggleFullscreen() }]),
    'line',
    { label: '撤销（Ctrl+Z）', icon: '#i-undo-2', act: () => undoLast() || showToast('没有可撤销的操作', 'info') },
    { label: '重做（Ctrl+Shift+Z）', icon: '#i-redo-2', act: () => redoOne() || showToast('没有可重做的操作', 'info') },
    'line',
    { label: '导出 PNG 图片', icon: '#i-download', act: () => void exportProjectPNG() },
  ];
  showItemMenu(button, rows, 'wm-tb-menu');
}
