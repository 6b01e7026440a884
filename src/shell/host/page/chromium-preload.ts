import { bytesOf } from '../../../base/dom/page/base64';
import { createPageBridge } from '../../bridge/shared/page-bridge';
import {
  CALL,
  DELIVER,
  type DeliverPart,
  FILES,
  type PageAnswer,
  type PageCall,
  type PageDelivery,
} from '../shared/chromium-wire';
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
    else void answer(delivery);
  }

  async function answer({ id, value, error, lists = [] }: PageAnswer): Promise<void> {
    for (const { path, number } of lists) {
      // Without it, the page would take the user's records for gone.
      if (!longLists.has(number)) error ??= 'A part of the answer is missing';
      putIn(value, path, await longLists.get(number));
      longLists.delete(number);
    }
    const { resolve, reject } = waiting.get(id) ?? {};
    waiting.delete(id);
    if (error === undefined) resolve?.(value);
    else reject?.(new Error(error));
  }

  let zipped = '';
  /** Those that have come and no answer has named yet. */
  const longLists = new Map<number, Promise<unknown>>();
  function deliver(text: string, part?: DeliverPart): void {
    if (part === undefined) {
      take(JSON.parse(text) as PageDelivery);
      return;
    }
    zipped += text;
    if (part === 'more') return;
    const value = unzip(zipped);
    zipped = '';
    if ('list' in part) longLists.set(part.list, value);
    else void value.then((value) => answer({ kind: 'answer', value, ...part }));
  }

  Object.defineProperty(window, DELIVER, { value: deliver });
  const files = new Map<number, File>();
  Object.defineProperty(window, FILES, { value: files });
  const bridge = createPageBridge({
    send: (channel, args) => say({ kind: 'send', channel, args }),
    invoke: (channel, args) =>
      new Promise((resolve, reject) => {
        const id = ++lastId;
        // What has no JSON form throws here, and so rejects.
        const message = write({ kind: 'invoke', id, channel, args });
        waiting.set(id, { resolve, reject });
        queue.add(message);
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
      // The page itself still hears them: they mean something else on some pages.
      if (refreshKeysLocked && refresh) event.preventDefault();
    },
    true,
  );
}

/** Sends messages in their order, the long ones piece by piece with room for the page's own work in between. */
class MessageQueue {
  private pieces: string[] = [];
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

  add(message: string[]): void {
    const idle = this.pieces.length === 0;
    this.pieces.push(...message);
    if (this.leaving) this.sendAll();
    else if (idle) this.sendOne();
  }

  private sendOne(): void {
    const piece = this.pieces.shift();
    if (piece !== undefined) this.call(piece);
    if (this.pieces.length > 0) this.next.port2.postMessage(null);
  }

  private sendAll(): void {
    for (const piece of this.pieces.splice(0)) this.call(piece);
  }
}

/** A key may have any name, also "__proto__". */
function putIn(answer: unknown, [field, key]: [string, string], value: unknown): void {
  const record = (answer as Record<string, object>)[field]!;
  Object.defineProperty(record, key, { value, writable: true, enumerable: true, configurable: true });
}

/** Reads the stream itself: by way of a `Response` it takes the page three times as long. */
async function unzip(base64: string): Promise<unknown> {
  const bytes = bytesOf(base64);
  const { writable, readable } = new DecompressionStream('gzip');
  const writer = writable.getWriter();
  void writer.write(bytes);
  void writer.close();
  const decoder = new TextDecoder();
  let text = '';
  for await (const part of readable) text += decoder.decode(part, { stream: true });
  return JSON.parse(text);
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
