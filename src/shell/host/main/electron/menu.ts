import { Menu, type MenuItemConstructorOptions } from 'electron';
import type { MenuItem } from '../host';

export const buildMenu = (items: MenuItem[]): Menu => Menu.buildFromTemplate(items.map(template));

function template(item: MenuItem): MenuItemConstructorOptions {
  if ('separator' in item) return { type: 'separator' };
  if ('submenu' in item) return { label: item.label, submenu: item.submenu.map(template) };
  const { label, checked, radio, click } = item;
  return { label, checked, click, type: radio ? 'radio' : checked === undefined ? 'normal' : 'checkbox' };
}
