/*
 * Plays a recorded agent run in which names, texts and results all hold the hostile text, and
 * expects that drawing it sends no request out. The run first brings the loose events, such as
 * reasoning, progress and questions, then one call for each known tool and for an unknown one, and
 * finally the closing summary. The requests are looked at only when the run is over and the
 * network is quiet.
 */
import { expect, test } from 'vitest';
import { TOOL_META } from '../../src/agent/security/shared/tool-meta';
import { hostile, startWatched } from '../harness/hostile';
import { RecordedAgent } from '../harness/recorded-agent';
import { begin, call, failedCall, finish, turn } from '../recordings/agent';

test('drawing the steps, results, questions and words of an agent asks the network for nothing', async () => {
  const agent = new RecordedAgent();
  const { page, go, asked } = await startWatched({ engine: agent.register });
  await go('agent');
  await page.fill('#agent-input', '看看');
  await page.press('#agent-input', 'Enter');
  // The events answer a request, so they are played only after the page has sent one.
  await expect.poll(() => agent.requests.length).toBe(1);
  // Turns names separated by spaces into an object in which each of them holds the hostile text:
  // "path url" gives { path: hostile, url: hostile }.
  const record = (names: string) => Object.fromEntries(names.split(' ').map((name) => [name, hostile]));
  const one = record('path file_path title url snippet name content text');
  const all = {
    ...one,
    ...record('old_string new_string command query prompt description pattern question output stdout message summary'),
    ...Object.fromEntries(['results', 'files', 'matches', 'todos', 'items'].map((list) => [list, [one]])),
  };
  agent.play([
    ...begin(hostile),
    ...turn(1),
    { type: 'reasoning_delta', content: hostile },
    ...failedCall('bash', all, hostile),
    { type: 'mcp_connected', server: hostile, tools: 1, toolNames: [hostile] },
    { type: 'cc_progress', subtype: 'text', text: hostile },
    { type: 'cc_progress', subtype: 'tool_start', toolName: hostile, args: hostile },
    { type: 'workflow_phase', title: hostile },
    ...(['file_write', 'ask_user', hostile] as const).map((toolName, n) => ({
      ...({ type: 'confirm_request', confirmId: `c${n}`, toolName, args: all, category: 'write' } as const),
      riskLevel: 'high' as const,
      reason: hostile,
      ...(n === 1 && { askOptions: [hostile] }),
    })),
  ]);
  // Only the newest cards stay, and most fill themselves as they open.
  for (const tool of [...TOOL_META.keys(), hostile]) {
    // The same object serves as arguments and as result, so a tool finds hostile text under
    // whichever of these field names it draws.
    agent.play(call(tool, all, all));
    // Cards already looked at carry data-seen, so the last one without it belongs to the call just
    // played.
    const card = page.locator('#agent-messages details:not([data-seen])').last();
    await card.evaluate(async (details: HTMLDetailsElement) => {
      details.dataset.seen = '';
      if (!details.open) {
        // The listener is set before the card opens, because the toggle event is what tells that
        // it has opened.
        const filled = new Promise((done) => details.addEventListener('toggle', done, { once: true }));
        details.open = true;
        await filled;
      }
      // Styles load what they name once they are drawn. Closed again, the card doesn't slow the next ones down.
      await new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done)));
      details.open = false;
    });
  }
  agent.play(finish(hostile, 1, { count: 1, added: 1, deleted: 0, files: [{ path: hostile, added: 1, deleted: 0 }] }));
  agent.end();
  await page.waitForSelector('#agent-send-btn:text-is("发送")');
  // Requests may still start after the last drawing, so an empty list means something only from
  // here on.
  await page.waitForLoadState('networkidle');
  expect([...asked]).toEqual([]);
});
