import { byId } from '../../../../base/dom/page/elements';
import type { DataArea } from '../../../../shell/store/shared/records';
import { DEFAULT_PERMISSIONS } from '../../shared/permissions';
import { SettingsCard } from './settings-card';

/** The card "数据访问权限": which records the chat may read. */
export function initPermissions(): void {
  const card = byId('settings-permissions')!;
  const boxes = [...card.querySelectorAll<HTMLInputElement>('input[name="ai-perm"]')];
  new SettingsCard('aiConfig', card, {
    fill({ permissions = DEFAULT_PERMISSIONS }) {
      // The weather is nobody's secret: its box is always ticked.
      for (const box of boxes) box.checked = box.disabled || permissions.includes(box.value as DataArea);
    },
    read: () => ({ permissions: boxes.filter((box) => box.checked).map((box) => box.value as DataArea) }),
  });
}
