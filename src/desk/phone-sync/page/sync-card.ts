/*
 * Draws the sync card in the settings and carries out its switch, pairing and removal through
 * calls to the main process. After each of these `renderSyncCard` asks for the status again, so
 * the card shows what the server says and not what was clicked. One module-wide countdown belongs
 * to the open pairing box.
 */
import { html, render, type TemplateResult } from 'lit-html';
import { errorMessage } from '../../../base/data/shared/objects';
import { steadyNow } from '../../../base/data/shared/steady-time';
import { byId, setText } from '../../../base/dom/page/elements';
import { bridge } from '../../../shell/bridge/page/bridge';
import type { SyncStatus } from '../../../shell/bridge/shared/types';
import { emptyNote } from '../../../shell/settings/page/empty-note';
import { nameInRow } from '../../../shell/ui/page/name-in-row';
import { showToast } from '../../../shell/ui/page/toast';
import { sinceText } from '../shared/since';

/**
 * As long as the server's own window; the two must be changed together.
 */
const PAIRING_MS = 120_000;
const NOT_READY = '同步服务未就绪——请关闭再重新打开上方「开启」开关后重试';

let countdown: ReturnType<typeof setInterval> | undefined;

function stopCountdown(): void {
  clearInterval(countdown);
  countdown = undefined;
}

function hidePairing(): void {
  stopCountdown();
  byId('sync-pair-active')!.hidden = true;
}

function deviceRow({ id, name, lastSeen }: SyncStatus['devices'][number]): TemplateResult {
  const remove = async (): Promise<void> => {
    await bridge?.ipc
      .invoke('sync-manage-device', { id })
      .catch(() =>
        showToast(`「${name}」没有移除掉，它还能连上这台电脑。多半是磁盘写不进去，腾出空间后再试一次`, 'error'),
      );
    // Runs after a failure too, so a phone that wasn't removed stays in the list.
    await renderSyncCard();
  };
  return html`<div class="list-row">
    <span class="sync-device">${name}</span>
    <span class="hint">最近连接 ${sinceText(lastSeen, Date.now())}</span>
    <button class="btn btn-sm" type="button" aria-label=${nameInRow('移除', name)} @click=${remove}>移除</button>
  </div>`;
}

/** Shows how things stand. What can't be asked leaves the card as it is. */
export async function renderSyncCard(): Promise<void> {
  const status = await bridge?.ipc.invoke('sync-get-status').catch(() => null);
  const toggle = byId('sync-enabled', HTMLInputElement);
  if (!status || !toggle) return;
  const { enabled, devices, pairing } = status;
  toggle.checked = enabled;
  byId('sync-body')!.hidden = !enabled;
  // Also closes the box when a phone has just paired, as the window is then no longer active.
  if (!pairing.active) hidePairing();
  render(devices.length > 0 ? devices.map(deviceRow) : emptyNote('还没有配对过的手机'), byId('sync-devices')!);
  if (enabled) setText('sync-hint', '手机和电脑连同一 WiFi 时自动同步；电脑需保持Lorwen开启');
}

export async function switchSync(toggle: HTMLInputElement): Promise<void> {
  const on = toggle.checked;
  try {
    const answer = await bridge?.ipc.invoke('sync-set-enabled', on);
    if (answer && !answer.ok) {
      // The server answered, but couldn't start.
      toggle.checked = false;
      showToast(answer.error || '同步服务启动失败', 'error');
    }
  } catch {
    // The call itself failed, so the switch goes back to where it was before the click.
    toggle.checked = !on;
    const former = on ? '关闭' : '开启';
    showToast(`这个开关没能存到磁盘，下次打开Lorwen会变回${former}。腾出空间后，再拨一次吧`, 'error');
  }
  await renderSyncCard();
}

export async function startPairing(): Promise<void> {
  if (!bridge) return;
  try {
    const { code } = await bridge.ipc.invoke('sync-begin-pairing');
    const { hosts, port } = await bridge.ipc.invoke('sync-get-status');
    setText('sync-pair-code', code);
    const addresses = hosts.length > 0 ? hosts : ['192.168.0.1'];
    // Gives `host:port:code` for each address. The first is shown large, the rest one to a line
    // below.
    const [first, ...others] = addresses.map((host) => `${host}:${port}:${code}`);
    setText('sync-pair-string', port ? first! : NOT_READY);
    setText('sync-pair-more', others.join('\n'));
    byId('sync-pair-others')!.hidden = !port || others.length === 0;
    setText('sync-pair-link', port ? `lorwen://sync?h=${encodeURIComponent(hosts.join(','))}&p=${port}&c=${code}` : '');
    const box = byId('sync-pair-active')!;
    box.hidden = false;
    box.scrollIntoView({ block: 'nearest', behavior: 'smooth' });
    // Pressing the button twice would otherwise leave two timers running, of which only the later
    // could be stopped.
    stopCountdown();
    setText('sync-pair-count', '');
    if (port) countDown();
  } catch (error) {
    showToast(`配对启动失败：${errorMessage(error)}`, 'error');
  }
}

function countDown(): void {
  // A computer that slept in between has missed some beats.
  const end = steadyNow() + PAIRING_MS;
  const show = (): void => {
    // Rounded up: with 400 ms left it still says 1, and 0 comes only when the time is over.
    const left = Math.ceil((end - steadyNow()) / 1000);
    setText('sync-pair-count', `${left} 秒后过期`);
    if (left > 0) return;
    hidePairing();
    void renderSyncCard();
  };
  // Set before the first `show`, so that `hidePairing` finds a timer to clear.
  countdown = setInterval(show, 1000);
  show();
}

export async function endPairing(): Promise<void> {
  // A failed call is ignored: the box closes either way, and the window runs out by itself.
  await bridge?.ipc.invoke('sync-end-pairing').catch(() => {});
  hidePairing();
  await renderSyncCard();
}
