import { createPageBridge } from '../../bridge/shared/page-bridge';
import { CALL, type CallAnswer, DELIVER, type PageCall, type PageDelivery } from '../shared/chromium-wire';

type Call = (call: string) => Promise<string>;

/** Runs in every page before its own scripts. */
function install(call: Call): void {
  const say = async (message: PageCall): Promise<unknown> => {
    const answer = JSON.parse(await call(JSON.stringify(message))) as CallAnswer;
    if ('error' in answer) throw new Error(answer.error);
    return answer.value;
  };

  let deliver: (channel: string, args: unknown[]) => void = () => {};
  let refreshKeysLocked = false;
  Object.defineProperty(window, DELIVER, {
    value: (text: string) => {
      const delivery = JSON.parse(text) as PageDelivery;
      if ('refreshKeysLocked' in delivery) refreshKeysLocked = delivery.refreshKeysLocked;
      else deliver(delivery.channel, delivery.args);
    },
  });

  const bridge = createPageBridge({
    send: (channel, args) => void say({ kind: 'send', channel, args }).catch(() => {}),
    invoke: (channel, args) => say({ kind: 'invoke', channel, args }),
    onEvent: (listener) => {
      deliver = listener;
    },
  });
  Object.defineProperty(window, 'lorwen', { value: bridge });

  window.addEventListener(
    'keydown',
    (event) => {
      const refresh = event.key === 'F5' || (event.key.toLowerCase() === 'r' && (event.ctrlKey || event.metaKey));
      if (!refreshKeysLocked || !refresh) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    },
    true,
  );

  const openOutside = (address: string): void => void say({ kind: 'open-external', address }).catch(() => {});
  window.open = (address) => {
    if (address) openOutside(new URL(address, location.href).href);
    return null;
  };
  document.addEventListener('click', (event) => {
    const link = event.target instanceof Element ? event.target.closest('a') : null;
    if (!link || event.defaultPrevented || link.hasAttribute('download')) return;
    if (link.target !== '_blank' && !/^https?:$/.test(link.protocol)) return;
    event.preventDefault();
    openOutside(link.href);
  });
}

const scope = window as unknown as Record<string, Call | undefined>;
const call = scope[CALL];
delete scope[CALL];
if (call && window === window.top) install(call);
