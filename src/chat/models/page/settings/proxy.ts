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
/** The card shows something that the main process has refused. */
let refused = false;

const say: Say = (state, text) => setStatus(byId('proxy-status'), state, text);
const addresses = (): HTMLElement => byId('proxy-addresses')!;
/** Also while another window has the focus, to copy the address from. */
const isTyping = (): boolean => addresses().contains(document.activeElement);
const mode = (): ProxyConfig['mode'] => getChoice('proxy-mode') as ProxyConfig['mode'];

/** The card "网络代理". Only what the main process has applied gets stored. */
export function initProxy(): void {
  http = byId('proxy-http', HTMLInputElement)!;
  https = byId('proxy-https', HTMLInputElement)!;
  fill();
  onChoice('proxy-mode', () => {
    showAddresses();
    if (mode() === 'manual' && !http.value.trim() && !https.value.trim()) {
      say('', '请填写至少一项代理地址，输入后自动保存');
      http.focus({ preventScroll: true });
    } else void apply();
    byId('settings-network-proxy')!.scrollIntoView({ block: 'nearest', behavior: 'smooth' });
  });
  for (const field of [http, https]) field.addEventListener('input', () => autosave.soon());
  addresses().addEventListener('focusout', ({ relatedTarget }) => {
    if (refused && !isTyping() && !addresses().contains(relatedTarget as Node | null)) fill();
  });
}

function fill(): void {
  refused = false;
  const stored = Store.load('proxyConfig');
  setChoice('proxy-mode', stored?.mode ?? 'system');
  if (stored) {
    http.value = stored.http ?? '';
    https.value = stored.https === stored.http ? '' : (stored.https ?? '');
  }
  showAddresses();
}

function showAddresses(): void {
  addresses().hidden = mode() !== 'manual';
}

async function apply(): Promise<void> {
  autosave.cancel();
  if (!bridge) return say('error', '当前环境无法应用代理');
  say('loading', '正在应用…');
  const address = http.value.trim();
  try {
    const wanted = { mode: mode(), http: address, https: https.value.trim() || address };
    const answer = await bridge.ipc.invoke('proxy-set', wanted);
    if (!answer.success) return refuse(answer.error);
    refused = false;
    const name = NAMES[answer.config.mode];
    if (!(await keep({ proxyConfig: answer.config }))) return say('error', `${name}已经生效，但没能存下来`);
    say('success', answer.restartNeeded ? `已保存：${name}，重启Lorwen后生效` : `已应用：${name}`);
  } catch (error) {
    say('error', `应用失败：${errorMessage(error)}`);
  }
}

/** Back to what is in use, but never under the hands of somebody who types. */
function refuse(reason: string): void {
  say('error', reason || '应用失败');
  refused = true;
  if (!isTyping()) fill();
}
