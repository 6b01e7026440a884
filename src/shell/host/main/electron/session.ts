/*
 * Ties Electron's default session, protocols and IPC to the callbacks that the application
 * registers. A page's message is first matched to its window by the sending frame, and only then
 * reaches the handler; a question's result or failure goes back as plain data, which the preload
 * script unpacks. `guardFiles` stands apart and decides about `file:` requests by their path.
 */
import { fileURLToPath } from 'node:url';
import { app, ipcMain, net, protocol, session, type WebFrameMain } from 'electron';
import { errorMessage } from '../../../../base/data/shared/objects';
import { isPathInside } from '../../../../base/files/main/paths';
import type { Host } from '../host';
import { INVOKE_CHANNEL, SEND_CHANNEL } from './channels';
import { answerPlayer, MUSIC_SCHEME } from './music';
import type { ElectronWindow } from './window';

/** What pages say and load. `ownWindow`: the window of a frame that shows a page of ours. */
export function electronSession(
  ownWindow: (frame: WebFrameMain | null) => ElectronWindow | undefined,
): Host['session'] {
  return {
    onMessage(handler) {
      ipcMain.on(SEND_CHANNEL, ({ senderFrame }, channel: string, args: unknown[]) => {
        const window = ownWindow(senderFrame);
        if (window) handler.send(window, channel, args);
      });
      // Electron takes one handler per channel and throws at a second, so `onMessage` can be
      // called once.
      ipcMain.handle(INVOKE_CHANNEL, async ({ senderFrame }, channel: string, args: unknown[]) => {
        const window = ownWindow(senderFrame);
        if (!window) return { error: 'Unknown sender' };
        try {
          // The `await` belongs inside the `try`: without it, a rejected promise would slip past
          // the `catch`.
          return { value: await handler.invoke(window, channel, args) };
        } catch (error) {
          return { error: errorMessage(error) };
        }
      });
    },
    prepareValue: () => {}, // Objects travel as they are.
    onDownload(listener) {
      session.defaultSession.on('will-download', (_event, item) => {
        const name = item.getFilename();
        // A cancelled or interrupted download also ends in `done`, and is told with `isSaved`
        // false.
        item.once('done', (_done, state) => listener({ name, isSaved: state === 'completed' }));
      });
    },
    clearStorage: () => session.defaultSession.clearData(),
    setProxy: ({ mode, rules }) => session.defaultSession.setProxy({ mode, proxyRules: rules }),
    resolveProxy: (address) => session.defaultSession.resolveProxy(address),
    onProxyLogin(answer) {
      app.on('login', (event, _contents, _request, { isProxy, host, port }, callback) => {
        const login = isProxy ? answer({ host, port }) : null;
        // Without `preventDefault`, Electron cancels the login by itself; that is the outcome for
        // websites and for proxies without credentials.
        if (!login) return;
        event.preventDefault();
        callback(login.username, login.password);
      });
    },
    setContentPolicy(policy) {
      session.defaultSession.webRequest.onHeadersReceived(({ responseHeaders = {} }, callback) => {
        // Header names ignore case, so another spelling would survive the spread, and browsers
        // enforce every policy they receive.
        const others = Object.entries(responseHeaders).filter(([name]) => !/^content-security-policy$/i.test(name));
        callback({ responseHeaders: { ...Object.fromEntries(others), 'Content-Security-Policy': [policy] } });
      });
    },
    handleScheme(scheme, answer) {
      protocol.handle(scheme, async (request) => {
        const { status, type, body } = await answer(request.url);
        return new Response(body ? Uint8Array.from(body) : null, {
          status,
          headers: type ? { 'Content-Type': type } : {},
        });
      });
    },
    playFrom(folder) {
      protocol.handle(MUSIC_SCHEME, (request) => answerPlayer(request, folder));
      return `${MUSIC_SCHEME}://tracks/`;
    },
  };
}

/** Of the files on this computer, pages load those of their own folder alone. */
export function guardFiles(pagesDir: string): void {
  protocol.handle('file', (request) => {
    const path = fileURLToPath(request.url.split(/[?#]/)[0]!);
    if (!isPathInside(path, pagesDir)) return new Response(null, { status: 403 });
    // Without the bypass, this fetch would come back to this same handler, over and over.
    return net.fetch(request, { bypassCustomProtocolHandlers: true });
  });
}
