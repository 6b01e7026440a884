import { byId, onClick, setText } from '../../../base/dom/page/elements';
import { bridge } from '../../bridge/page/bridge';
import { keyNames } from '../../store/page/key-names';
import { findLost, momentOf } from './backups';

/** Stands on every page as long as a backup is kept for data whose file is damaged or gone: empty pages look like none. */
export async function showLostBanner(): Promise<void> {
  const files = await bridge?.ipc.invoke('list-backup-files');
  const held = files?.find(({ lost }) => lost.length > 0);
  const banner = byId('lost-banner');
  if (!held || !banner) return;
  const names = `${keyNames(held.lost.slice(0, 3))}${held.lost.length > 3 ? '等内容' : ''}`;
  setText('lost-text', `${names}的数据文件不见了或损坏了，${momentOf(held)}的备份里还有`);
  onClick('lost-find', () => findLost(held.name));
  banner.hidden = false;
}
