/*
 * Collects the progress events that the notify tool sends and compares them with its results, for
 * texts at and over the limits, a blank title and a context without a listener.
 */
import { expect, test } from 'vitest';
import { toolContext } from '../../../../../testing/agent-run';
import type { AgentProgressEvent } from '../../../../shell/bridge/shared/types';
import { NotifyTool } from './notify-tool';

test('a notice is cut to what a desktop shows; without anybody to pass it on, the model hears so', async () => {
  const events: AgentProgressEvent[] = [];
  const context = toolContext({ onProgress: (event) => events.push(event) });
  // The title is one character too long, while the body just fits. The event still carries both in
  // full as whole.
  const sent = await new NotifyTool().call({ title: '好'.repeat(61), body: '文'.repeat(300) }, context);
  const title = `${'好'.repeat(59)}…`;
  expect(sent).toMatchObject({ success: true, data: { title, truncated: true, delivered: true } });
  await new NotifyTool().call({ title: '完成' }, context);
  expect(events).toEqual([
    { type: 'notify', title, body: '文'.repeat(300), whole: `${'好'.repeat(61)}\n\n${'文'.repeat(300)}` },
    { type: 'notify', title: '完成', body: '' },
  ]);
  const long = await new NotifyTool().call({ title: '故事', body: '文'.repeat(1371) }, context);
  // The shown body has 300 characters with its mark, and 1371 − 300 = 1071.
  expect(long.message).toContain('后面约 1071 字用户看不到');
  expect((await new NotifyTool().call({ title: ' ' }, context)).success).toBe(false);
  // Calling the absent listener throws inside the tool, which reports the notice as undelivered
  // and still succeeds.
  const alone = await new NotifyTool().call({ title: '完成' }, toolContext({ onProgress: undefined }));
  expect(alone).toMatchObject({ success: true, data: { delivered: false } });
});
