/*
 * Shows the proxy settings, has the main process apply them and stores the outcome. Choosing a
 * mode or pausing in the address fields leads to apply, which sends what wanted puts together over
 * the bridge. What gets stored is the configuration in the answer, not the typed one. The two
 * address fields are shared by the functions here, so initProxy has to look them up first.
 */
import { errorMessage } from '../../../../base/data/shared/objects';
import { byId } from '../../../../base/dom/page/elements';
import { bridge } from '../../../../shell/bridge/page/bridge';
import { getChoice, onChoice, setChoice } from '../../../../shell/settings/page/choices';
import { type Say, setStatus } from '../../../../shell/settings/page/status-line';
import { keep } from '../../../../shell/store/page/keep';
import { Store } from '../../../../shell/store/page/store';
import type { ProxyConfig } from '../../../../shell/store/shared/records';
import { Autosave } from '../../../../shell/ui/page/autosave';

const NAMES: Record<ProxyConfig['mode'], string> = { system: '系统代理', manual: '手动代理', direct: '直连' };

let http: HTMLInputElement;
let https: HTMLInputElement;
const autosave = new Autosave(() => void apply());

const say: Say = (state, text) => setStatus(byId('proxy-status'), state, text);
const mode = (): ProxyConfig['mode'] => getChoice('proxy-mode') as ProxyConfig['mode'];

/** The card "网络代理". Only what the main process has applied gets stored. */
export function initProxy(): void {
  http = byId('proxy-http', HTMLInputElement)!;
  https = byId('proxy-https', HTMLInputElement)!;
  fill();
  onChoice('proxy-mode', () => {
    showAddresses();
    // Manual mode without an address has nothing to apply yet, so the mode in use stays until
    // something is typed.
    if (mode() === 'manual' && !http.value.trim() && !https.value.trim()) {
      say('', '请填写至少一项代理地址，输入后自动保存');
      // The jump of focusing would get in the way of the smooth scrolling below.
      http.focus({ preventScroll: true });
    } else void apply();
    byId('settings-network-proxy')!.scrollIntoView({ block: 'nearest', behavior: 'smooth' });
  });
  for (const field of [http, https]) field.addEventListener('input', () => autosave.soon());
}

function fill(): void {
  const stored = Store.load('proxyConfig');
  setChoice('proxy-mode', stored?.mode ?? 'system');
  if (stored) {
    http.value = stored.http ?? '';
    // An https address equal to the http one shows as an empty field, the reverse of what wanted
    // does. Stored as 'p:1' for both, it fills the first field alone, and reading the fields gives
    // 'p:1' twice again.
    https.value = stored.https === stored.http ? '' : (stored.https ?? '');
  }
  showAddresses();
}

function showAddresses(): void {
  byId('proxy-addresses')!.hidden = mode() !== 'manual';
}

async function apply(): Promise<void> {
  // A mode chosen right after typing applies the typed addresses as well, so the waiting autosave
  // would just repeat it.
  autosave.cancel();
  if (!bridge) return say('error', '当前环境无法应用代理');
  say('loading', '正在应用…');
  try {
    const answer = await bridge.ipc.invoke('proxy-set', wanted());
    if (!answer.success) return refuse(answer.error);
    const name = NAMES[answer.config.mode];
    // By now the proxy is in effect, so a failure to store it must not sound as if nothing had
    // happened.
    if (!(await keep({ proxyConfig: answer.config }))) return say('error', `${name}已经生效，但没能存下来`);
    say('success', answer.restartNeeded ? `已保存：${name}，重启Lorwen后生效` : `已应用：${name}`);
  } catch (error) {
    say('error', `应用失败：${errorMessage(error)}`);
  }
}

/** What is typed counts only while it shows; the other modes keep the addresses that were in use last. */
function wanted(): ProxyConfig {
  // With { mode: 'manual', http: 'p:1' } stored, choosing 'direct' gives { mode: 'direct', http:
  // 'p:1' }. With nothing stored, the mode stands alone.
  if (mode() !== 'manual') return { ...Store.load('proxyConfig'), mode: mode() };
  const address = http.value.trim();
  return { mode: 'manual', http: address, https: https.value.trim() || address };
}

/** Back to what is in use. An address stays open, to be put right. */
function refuse(reason: string): void {
  say('error', reason || '应用失败');
  // For the other modes the stored choice and addresses are shown again.
  if (mode() !== 'manual') fill();
}
