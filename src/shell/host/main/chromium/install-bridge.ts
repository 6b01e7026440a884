import { CALL } from '../../shared/chromium-wire';
import type { BrowserSession } from './pipe';

/** What a page tells of itself. */
interface Look {
  width: number;
  height: number;
  /** Whether it is a page of ours, but without the bridge. */
  lacksBridge: boolean;
}

const LOOK = `({
  width: screen.availWidth,
  height: screen.availHeight,
  lacksBridge: !/blank(\\.html)?$/.test(location.pathname) && !window.lorwen,
})`;

async function lookAt(session: BrowserSession): Promise<Look> {
  const { result } = await session.send('Runtime.evaluate', { expression: LOOK, returnByValue: true });
  return result.value as Look;
}

/**
 * Puts the bridge into a blank page, for the page that loads next. The browser obeys in the order of the commands, so
 * nothing has to wait for an answer here: our page can load while the browser is still busy with its own start.
 *
 * Only while the browser puts up the blank page itself, for a few milliseconds, it keeps these commands until everything
 * has loaded: then our page is there without the bridge, and is loaded again.
 *
 * Gives the room for windows, without the system's bars.
 */
export async function installBridge(session: BrowserSession, source: string): Promise<Look> {
  const commands = Promise.all([
    session.send('Runtime.enable'),
    session.send('Page.enable'),
    session.send('Runtime.addBinding', { name: CALL }),
    session.send('Page.addScriptToEvaluateOnNewDocument', { source }),
  ]);
  commands.catch(() => {}); // The look at the page fails as well.
  const page = await lookAt(session).catch(async () => {
    await commands;
    return lookAt(session);
  });
  await commands;
  if (page.lacksBridge) await session.send('Page.reload');
  return page;
}
