import type { Page } from 'playwright-core';

/** Stops all scripts of a page where they are, also those of its frames and workers. Gives what lets them go on. */
export async function holdStill(page: Page): Promise<() => Promise<void>> {
  const session = await page.context().newCDPSession(page);
  const steps = ['Debugger.enable', 'Debugger.pause'] as const;
  session.on('Target.attachedToTarget', ({ sessionId }) => {
    for (const [id, method] of steps.entries()) {
      const message = JSON.stringify({ id, method });
      session.send('Target.sendMessageToTarget', { sessionId, message }).catch(() => {}); // it has just ended
    }
  });
  for (const step of steps) await session.send(step);
  await session.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: false, flatten: false });
  return () => session.detach();
}
