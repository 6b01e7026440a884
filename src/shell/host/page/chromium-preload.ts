import { createPageBridge } from '../../bridge/shared/page-bridge';
import { CALL, DELIVER, type DeliverPart, FILES, type PageCall, type PageDelivery } from '../shared/chromium-wire';
import { cutIntoPieces } from '../shared/pieces';

/** Runs in every page before its own scripts. */
function install(call: (text: string) => void): void {
  const queue = new MessageQueue(call);
  const write = (message: PageCall): string[] => cutIntoPieces(JSON.stringify(message));
  const say = (message: PageCall): void => queue.add(write(message));
  const waiting = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>();
  let lastId = 0;
  let deliverEvent: (channel: string, args: unknown[]) => void = () => {};
  let refreshKeysLocked = false;

  function take(delivery: PageDelivery): void {
    if (delivery.kind === 'event') deliverEvent(delivery.channel, delivery.args);
    else if (delivery.kind === 'refresh-keys') refreshKeysLocked = delivery.locked;
    else {
      const { resolve, reject } = waiting.get(delivery.id) ?? {};
      waiting.delete(delivery.id);
      if (delivery.error === undefined) resolve?.(delivery.value);
      else reject?.(new Error(delivery.error));
    }
  }

  let zipped = '';
  function deliver(text: string, part?: DeliverPart): void {
    if (part) zipped += text;
    else take(JSON.parse(text) as PageDelivery);
    if (part !== 'last') return;
    void unzip(zipped).then(take);
    zipped = '';
  }

  Object.defineProperty(window, DELIVER, { value: deliver });
  const files = new Map<number, File>();
  Object.defineProperty(window, FILES, { value: files });
  const bridge = createPageBridge({
    send: (channel, args) => say({ kind: 'send', channel, args }),
    invoke: (channel, args) =>
      new Promise((resolve, reject) => {
        const id = ++lastId;
        const pieces = (): string[] => {
          try {
            const written = write({ kind: 'invoke', id, channel, args });
            waiting.set(id, { resolve, reject });
            return written;
          } catch (error) {
            reject(error);
            return [];
          }
        };
        queue.add(isLongSave(channel, args) ? [pieces] : pieces());
      }),
    filePath: (file) =>
      new Promise<unknown>((resolve, reject) => {
        const id = ++lastId;
        files.set(id, file);
        waiting.set(id, { resolve, reject });
        say({ kind: 'file-path', id });
      }) as Promise<string>,
    onEvent: (listener) => {
      deliverEvent = listener;
    },
  });
  Object.defineProperty(window, 'lorwen', { value: bridge });

  reportWindowState(say);
  keepBrowserAway();
  openLinksOutside((address) => say({ kind: 'open-external', address }));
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
}

/** Records in a list that takes longer to write out than to draw what has changed in it. */
const LONG_LIST = 1000;

/** What is saved never changes afterwards: unlike other messages it may be written out later. */
function isLongSave(channel: string, [, value]: unknown[]): boolean {
  return channel === 'store-save' && Array.isArray(value) && value.length >= LONG_LIST;
}

/** Runs `act` when the page has drawn what has just changed. The timer is for a page that is hidden meanwhile. */
function afterPicture(act: () => void): void {
  const timer = setTimeout(act, 100);
  requestAnimationFrame(() => {
    clearTimeout(timer);
    setTimeout(act);
  });
}

/** A piece of a message, or a whole one that is written out when its turn comes. */
type Turn = string | (() => string[]);

/** Sends messages in their order, the long ones piece by piece with room for the page's own work in between. */
class MessageQueue {
  private turns: Turn[] = [];
  private readonly next = new MessageChannel();
  private leaving = false;

  constructor(private readonly call: (piece: string) => void) {
    this.next.port1.onmessage = () => this.sendOne();
    // Later than this event nothing leaves the page any more. It may stay after all, and go on as before.
    window.addEventListener('beforeunload', () => {
      this.leaving = true;
      this.sendAll();
      setTimeout(() => {
        this.leaving = false;
      });
    });
  }

  add(message: Turn[]): void {
    const idle = this.turns.length === 0;
    this.turns.push(...message);
    if (this.leaving) this.sendAll();
    else if (idle && this.isWritten()) this.sendOne();
    else if (idle) this.goOn();
  }

  private sendOne(): void {
    const piece = this.nextPiece();
    if (piece !== undefined) this.call(piece);
    this.goOn();
  }

  private goOn(): void {
    if (this.turns.length === 0) return;
    if (this.isWritten() || document.hidden) this.next.port2.postMessage(null);
    else afterPicture(() => this.sendOne());
  }

  private isWritten(): boolean {
    return typeof this.turns[0] === 'string';
  }

  private sendAll(): void {
    for (let piece = this.nextPiece(); piece !== undefined; piece = this.nextPiece()) this.call(piece);
  }

  private nextPiece(): string | undefined {
    const turn = this.turns.shift();
    if (typeof turn !== 'function') return turn;
    this.turns.unshift(...turn());
    return this.nextPiece();
  }
}

/** Reads the stream itself: by way of a `Response` it takes the page three times as long. */
async function unzip(base64: string): Promise<PageDelivery> {
  const binary = atob(base64);
  const bytes = new Uint8Array(binary.length);
  for (let i = 0; i < bytes.length; i++) bytes[i] = binary.charCodeAt(i);
  const { writable, readable } = new DecompressionStream('gzip');
  const writer = writable.getWriter();
  void writer.write(bytes);
  void writer.close();
  const decoder = new TextDecoder();
  let text = '';
  for await (const part of readable) text += decoder.decode(part, { stream: true });
  return JSON.parse(text) as PageDelivery;
}

function reportWindowState(say: (message: PageCall) => void): void {
  const report = (focused: boolean): void => say({ kind: 'window-state', focused, hidden: document.hidden });
  window.addEventListener('focus', () => report(true));
  window.addEventListener('blur', () => report(false));
  document.addEventListener('visibilitychange', () => report(!document.hidden && document.hasFocus()));
}

const isMac = navigator.platform.includes('Mac');
/** Bookmarks, history, downloads, new windows and tabs, opening, printing, saving, source text. */
const BROWSER_KEYS = isMac ? 'djnopsty' : 'dhjnopstu';

/** Keys that the page leaves alone would open the browser's own pages and dialogs. */
function keepBrowserAway(): void {
  window.addEventListener('keydown', (event) => {
    const { key, ctrlKey, metaKey, target } = event;
    if (!(isMac ? metaKey : ctrlKey) || !BROWSER_KEYS.includes(key.toLowerCase())) return;
    const underlines = key === 'u' && (target as HTMLElement).isContentEditable;
    if (!underlines) event.preventDefault();
  });
}

/** Links to other addresses never load in a window of ours. */
function openLinksOutside(open: (address: string) => void): void {
  window.open = (address) => {
    if (address) open(new URL(address, location.href).href);
    return null;
  };
  document.addEventListener('click', (event) => {
    const link = event.target instanceof Element ? event.target.closest('a') : null;
    if (!link || event.defaultPrevented || link.hasAttribute('download')) return;
    if (link.target !== '_blank' && !/^https?:$/.test(link.protocol)) return;
    event.preventDefault();
    open(link.href);
  });
}

const scope = window as unknown as Record<string, ((text: string) => void) | undefined>;
const call = scope[CALL];
delete scope[CALL];
if (call && window === window.top) install(call);
