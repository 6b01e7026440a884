/*
 * Builds the native menus: from the host's own item descriptions, for text under the pointer, and
 * for the bar on macOS. Described items bring their own click handler, while the fixed menus name
 * roles, whose action Electron supplies. Both fixed menus take their editing entries from one
 * table, so the labels agree.
 */
import { type ContextMenuParams, Menu, type MenuItemConstructorOptions } from 'electron';
import type { MenuItem } from '../host';

export const buildMenu = (items: MenuItem[]): Menu => Menu.buildFromTemplate(items.map(template));

function template(item: MenuItem): MenuItemConstructorOptions {
  // The kinds are told apart by which key is present; submenus go through here again, to any
  // depth.
  if ('separator' in item) return { type: 'separator' };
  if ('submenu' in item) return { label: item.label, submenu: item.submenu.map(template) };
  const { label, checked, radio, click } = item;
  // `radio` wins over `checked`. Without it, `checked: false` still gives a checkbox, unticked;
  // only a missing `checked` gives a plain entry.
  return { label, checked, click, type: radio ? 'radio' : checked === undefined ? 'normal' : 'checkbox' };
}

const LINE = { type: 'separator' } as const;
const EDITING = { undo: '撤销', redo: '重做', cut: '剪切', copy: '复制', paste: '粘贴', selectAll: '全选' } as const;
/**
 * The bar leaves `enabled` out, as it is built without knowing what is selected.
 */
const editing = (role: keyof typeof EDITING, enabled = true) => ({ role, label: EDITING[role], enabled });

/** The menu for text: in a field, or selected on a page. null: there is none at this place. */
export function textMenu({ isEditable, selectionText, editFlags: can }: ContextMenuParams): Menu | null {
  const copy = editing('copy', can.canCopy);
  const selectAll = editing('selectAll', can.canSelectAll);
  // A selection of nothing but blanks counts as none.
  if (!isEditable) return selectionText.trim() ? Menu.buildFromTemplate([copy, selectAll]) : null;
  const [undo, cut, paste] = [editing('undo', can.canUndo), editing('cut', can.canCut), editing('paste', can.canPaste)];
  return Menu.buildFromTemplate([undo, LINE, cut, copy, paste, LINE, selectAll]);
}

/**
 * The bar on macOS, which takes the shortcuts for copying, closing and the like from there. Without labels of ours it
 * would be English.
 */
export function macMenuBar(): Menu {
  const own: MenuItemConstructorOptions[] = [
    { role: 'about', label: '关于 Lorwen' },
    LINE,
    { role: 'services', label: '服务' },
    LINE,
    { role: 'hide', label: '隐藏 Lorwen' },
    { role: 'hideOthers', label: '隐藏其他' },
    { role: 'unhide', label: '全部显示' },
    LINE,
    { role: 'quit', label: '退出 Lorwen' },
  ];
  const edit = [
    editing('undo'),
    editing('redo'),
    LINE,
    editing('cut'),
    editing('copy'),
    editing('paste'),
    editing('selectAll'),
  ];
  const window: MenuItemConstructorOptions[] = [
    { role: 'minimize', label: '最小化' },
    { role: 'zoom', label: '缩放' },
    LINE,
    { role: 'front', label: '前置全部窗口' },
  ];
  // macOS takes the first entry as the application's menu, so `own` has to stay in front.
  return Menu.buildFromTemplate([
    { label: 'Lorwen', submenu: own },
    { label: '文件', submenu: [{ role: 'close', label: '关闭窗口' }] },
    { label: '编辑', submenu: edit },
    { role: 'window', label: '窗口', submenu: window },
  ]);
}
