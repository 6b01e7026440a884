/*
 * Plays a run of the agent in which the text fields carry the same hostile string, and expects
 * that drawing it causes no network request. The recorded agent stands in for the engine: a prompt
 * typed into the page starts the run, then the test feeds it events and opens the resulting cards.
 * The watched app collects what was asked for, and that collection is compared at the very end,
 * after the page has become quiet.
 */
import { expect, test } from 'vitest';
import { TOOL_META } from '../src/agent/tools/shared/tool-meta';
import { hostile, startWatched } from './harness/hostile';
import { RecordedAgent } from './harness/recorded-agent';
import { begin, call, failedCall, finish, turn } from './recordings/agent';

test('drawing the steps, results, questions and words of an agent asks the network for nothing', async () => {
  const agent = new RecordedAgent();
  const { page, asked, end } = await startWatched({ engine: agent.register });
  await page.evaluate(() => window.Router?.navigateTo('agent'));
  await page.fill('#agent-input', '看看');
  await page.press('#agent-input', 'Enter');
  // Events can be played only for a run that has begun, so wait until the prompt has arrived.
  await expect.poll(() => agent.requests.length).toBe(1);
  const fields = (
    'path file_path content old_string new_string command query url prompt title ' +
    'description pattern question output stdout text name snippet message summary'
  ).split(' ');
  const one = Object.fromEntries(fields.map((field) => [field, hostile]));
  const lists = ['results', 'files', 'matches', 'todos', 'items', 'hits', 'steps', 'entries'];
  // One object serves as arguments and as result for every tool: the text fields directly, and the
  // lists with one entry that has the same fields.
  const all = { ...one, ...Object.fromEntries(lists.map((field) => [field, [one]])) };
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
    agent.play(call(tool, all, all));
    // Opened cards are marked as seen, so the last one without the mark belongs to the call just
    // played.
    const card = page.locator('#agent-messages details:not([data-seen])').last();
    await card.evaluate((details: HTMLDetailsElement) => {
      details.dataset.seen = '';
      details.open = true;
    });
  }
  agent.play(finish(hostile, 1, { count: 1, added: 1, deleted: 0, files: [{ path: hostile, added: 1, deleted: 0 }] }));
  agent.end();
  // The button reads 发送 again once the run is over; checking sooner could miss what the final
  // message loads.
  await page.waitForSelector('#agent-send-btn:text-is("发送")');
  await page.waitForLoadState('networkidle');
  expect([...asked]).toEqual([]);
  await end();
});
