// The whole application on the folder given, with the model server given. Its page begins a task of the agent, or goes on
// with the one that it is offered. Prints for each tool call how many turns are finished, at the beginning how many the
// last start had left behind, and the answer.
import { writeSync } from 'node:fs';
import { join } from 'node:path';
import { apiConfigOf } from '../../testing/agent-run';
import { startApp } from '../harness/app';

const [root = '', url = ''] = process.argv.slice(2);
const { page } = await startApp({ userData: join(root, 'user-data') });
page.on('console', (message) => {
  if (message.type() === 'log') writeSync(1, `${message.text()}\n`);
});
await page.evaluate(
  async ([apiConfig, workDir]) => {
    const { ipc } = window.lorwen;
    const listed = await ipc.invoke('agent-list-resumable-sessions');
    const [left] = listed.sessions;
    const archive = left ? await ipc.invoke('agent-read-session-archive', left.taskId) : null;
    if (archive && !archive.success) throw new Error(archive.error);
    const finished = archive?.turns ?? 0;
    if (left) console.log(`resumed ${finished}`);
    let turn = 0;
    ipc.on('agent-progress', (event) => {
      if (event.type === 'confirm_request')
        void ipc.invoke('agent-confirm-response', { confirmId: event.confirmId, confirmed: true });
      if (event.type === 'turn_start') turn = event.turns;
      if (event.type === 'tool_start') console.log(`finished ${finished + turn - 1}`);
      // From here on the task has succeeded, whatever becomes of its memory.
      if (event.type === 'complete') console.log(`answer ${event.message}`);
    });
    const prompt = '一行一行写完';
    const { error } = (await ipc.invoke('agent-run', {
      apiConfig,
      workDir,
      prompt,
      startMessageId: 'msg_1',
      sessionId: 's',
      maxTurns: 1000,
      timeout: 600_000,
      resume: archive && { taskId: 'msg_1', messages: archive.messages, turns: finished, prompt, sessionId: 's' },
    })) as { error?: string };
    if (error) console.log(`answer ${error}`);
  },
  [apiConfigOf({ url }), join(root, 'work')] as const,
);
process.exit();
