/*
 * Turns the update messages that arrive over the bridge into a status line, questions, toasts and
 * a covering overlay. Consent to a question goes back as the message that starts the next step: a
 * download, the manual download page or the installation. Progress and results then come in as
 * further messages, so the handlers share nothing but the page and the `waiting` set.
 */
import { byId, el } from '../../../base/dom/page/elements';
import { bridge } from '../../bridge/page/bridge';
import { INTERRUPTS } from '../../host/shared/interrupts';
import { showUnasked } from '../../ui/page/dialogs';
import { Router } from '../../ui/page/router';
import { showToast } from '../../ui/page/toast';

type State = 'available' | 'downloading' | 'ready' | 'error' | '';

/**
 * The state becomes a second class beside `update-status`; the empty state leaves the first alone,
 * as `trim` drops the space. A page without the element is passed over.
 */
function showStatus(text: string, state: State): void {
  const status = byId('update-status');
  if (!status) return;
  status.textContent = text;
  status.className = `update-status ${state}`.trim();
}

/** Covers the window until the application quits, so that nobody starts the installer twice. */
function coverWindow(): void {
  // Launching may be announced more than once; removing the earlier overlay keeps its id unique.
  uncoverWindow();
  document.body.append(
    el(
      'div',
      { id: 'update-launching-overlay', class: 'update-overlay', role: 'alert' },
      el('div', { class: 'update-overlay-ring' }),
      el('p', { class: 'update-overlay-title' }, '正在启动安装器，请稍候…'),
      el('p', { class: 'update-overlay-note' }, '安装器窗口即将出现，请勿重复点击'),
    ),
  );
}

function uncoverWindow(): void {
  byId('update-launching-overlay')?.remove();
}

/**
 * Holds whole question texts, version included: an open question about v1.2 holds back its own
 * repeat but not one about v1.3.
 */
const waiting = new Set<string>();

/** Overlapping checks each bring their news: a question that still waits for its answer is not asked once more. */
async function askOnce(question: string, title: string): Promise<boolean> {
  // To the caller a repeat looks like a refusal, so only the first asker sends anything on.
  if (waiting.has(question)) return false;
  waiting.add(question);
  const agreed = await showUnasked(question, title);
  waiting.delete(question);
  return agreed;
}

const macGuide = (version: string): string =>
  `新版本 v${version} 安装包已打开。\n\n更新前请先把Lorwen完全退出（顶部菜单「Lorwen → 退出」，或 Dock 栏Lorwen图标右键 → 退出；只关窗口不算退出哦）——否则安装时会提示「Lorwen正在使用中」。\n\n退出后，回到弹出的安装窗口，把「Lorwen」拖进 Applications 文件夹，装完重新打开Lorwen即是新版。`;

/** Tells of updates and asks before each step; and goes where the tray points. */
export function registerUpdatePrompts(): void {
  if (!bridge) return;
  const { ipc } = bridge;

  ipc.on('update-available', async ({ version }) => {
    showStatus(`发现新版本 v${version}`, 'available');
    const question = `发现新版本 v${version}，是否下载更新？\n\n更新内容请查看软件发布说明。`;
    if (!(await askOnce(question, '有新版本可用'))) return;
    // After a refusal the handler has returned already, and the status still tells of the found
    // version.
    ipc.send('download-and-install-update');
    showStatus(`正在下载 v${version}...`, 'downloading');
  });
  ipc.on('update-manual-mac', async ({ version }) => {
    showStatus(`发现新版本 v${version}（Mac 需手动更新）`, 'available');
    const question = `发现新版本 v${version}。\n\nMac 版暂不支持自动更新，是否打开下载页面手动下载安装包？`;
    if (await askOnce(question, '有新版本可用')) ipc.send('open-mac-download-page');
  });
  ipc.on('update-progress', ({ percent }) => showStatus(`下载中 ${percent}%`, 'downloading'));
  ipc.on('update-downloaded', async ({ version, interrupts }) => {
    showStatus(`v${version} 已就绪`, 'ready');
    const warning = interrupts ? INTERRUPTS : '';
    const question = `新版本 v${version} 下载完成，是否立即安装？\n\n安装过程中应用会重启。${warning}`;
    if (await askOnce(question, '更新已就绪')) ipc.send('install-update');
  });
  ipc.on('update-launching', () => {
    showStatus('正在启动安装器…', 'downloading');
    coverWindow();
  });
  ipc.on('update-dmg-opened', ({ version }) => {
    showStatus(`v${version} 安装包已打开`, 'ready');
    // The guide only informs: no step depends on the answer, so nobody waits for it.
    void askOnce(macGuide(version), '更新包已就绪');
  });
  ipc.on('update-not-available', ({ isAsked }) => {
    showStatus('当前已是最新版本', '');
    // The status line changes either way; the toast is kept for a check that was asked for.
    if (isAsked) showToast('当前已是最新版本', 'info');
  });
  ipc.on('update-error', ({ message }) => {
    // The overlay counts on the application quitting. After an error it would otherwise stay over
    // a window that goes on running.
    uncoverWindow();
    // A refused manifest already says what failed.
    const reason = (message || '未知错误').replace(/^检查更新失败: /, '');
    showStatus(`检查更新失败: ${reason}`, 'error');
    showToast(`更新失败：${reason}`, 'error');
  });

  ipc.on('open-settings', () => Router.navigateTo('settings'));
}
