/*
 * Sends a terminal call through its three stages and checks that the typed text reaches the
 * windows with the confirmation request alone, and the logged copies not at all.
 */
import { expect, test } from 'vitest';
import type { AgentProgressEvent } from '../../../shell/bridge/shared/types';
import { ProgressEvents } from './events';

test('what goes into a terminal is shown on the card alone, and stands in no file', () => {
  const shown: AgentProgressEvent[] = [];
  const logged: AgentProgressEvent[] = [];
  // The last three callbacks change nothing, so any masking seen below is done by `ProgressEvents`
  // itself.
  const events = new ProgressEvents(
    (event, file) => {
      shown.push(event);
      logged.push(file);
    },
    (text) => ({ text, held: '' }),
    (event) => event,
    (event) => event,
  );
  const call = { toolName: 'terminal', toolCallId: '1', args: { action: 'write', input: 'hunter2\n' } };
  events.send({
    type: 'confirm_request',
    confirmId: 'c',
    category: 'terminal',
    riskLevel: 'high',
    reason: '',
    ...call,
  });
  events.send({ type: 'tool_start', ...call });
  // Here the text comes twice, in `args` and in `data`, and both must be masked.
  events.send({ type: 'tool_complete', ...call, success: true, elapsed: 1, data: { input: 'hunter2\n' } });
  expect(shown.map((event) => JSON.stringify(event).includes('hunter2'))).toEqual([true, false, false]);
  expect(JSON.stringify(logged)).not.toContain('hunter2');
  // The line break counts too: seven characters and `\n` make 8.
  expect(shown[1]).toMatchObject({ args: { action: 'write', input: '（8 个字符）' } });
});
