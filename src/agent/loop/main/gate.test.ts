import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { agentContext, toolContext } from '../../../../testing/agent-run';
import type { Admitted } from '../../tools/main/context';
import { ToolRegistry } from '../../tools/main/registry';
import type { CardContent } from './cards';
import { Gate } from './gate';

const secrets = {
  argsFor: (_tool: string, args: object) => args,
  sentBy: () => [],
  refusalOfText: () => null,
};

const findOut = async (_tool: string, { command }: { command?: string }) => ({
  command: command === undefined ? null : { reading: command === 'ls' ? { line: command } : null },
});

test('a card tells what is lost where a whole file is written, by the path that the tool takes', async () => {
  const { workDir } = agentContext();
  // Also of a long file all lines are counted.
  const rest = Array(60_000).fill('b').join('\n');
  writeFileSync(join(workDir, 'README.md'), `a\n${rest}`);
  const shown: CardContent[] = [];
  const context = toolContext({ workDir, toolRegistry: new ToolRegistry() });
  const gate = new Gate({
    toolContext: context,
    secrets,
    judge: { verdict: () => ({ action: 'ask', category: 'write' }), findOut },
    cards: { ask: async (content: CardContent) => shown.push(content) && { kind: 'no' } },
    settings: () => ({}),
    audit() {},
    signal: context.abortSignal,
  } as never);
  await gate.admit('file_write', { path: 'new.md', file_path: 'README.md', content: 'a' });
  expect(shown).toMatchObject([{ replaced: { amount: '60001 行' } }]);
  expect(shown[0]!.replaced!.changes).toEqual(Array(60_000).fill({ before: 'b', after: null }));
  await gate.admit('file_delete', { path: '.' });
  expect(shown[1]).toMatchObject({ folder: { count: 1, names: ['README.md'] } });
});

test('a call takes along what it was admitted with', async () => {
  const { workDir } = agentContext();
  const context = toolContext({ workDir, toolRegistry: new ToolRegistry() });
  const gate = new Gate({
    toolContext: context,
    secrets,
    judge: { verdict: () => ({ action: 'run', category: 'write' }), findOut },
    settings: () => ({}),
    copies: { before: async () => async () => {} },
    holder: 'run',
    signal: context.abortSignal,
  } as never);
  const admittedWith = async (name: string, args: object) => {
    const admission = (await gate.admit(name, args as never)) as { admitted: Admitted; release(): unknown };
    await admission.release();
    return admission.admitted;
  };
  expect((await admittedWith('file_write', { path: 'a.txt', content: '' })).targets).toEqual([
    { path: join(workDir, 'a.txt'), operation: 'write' },
  ]);
  expect((await admittedWith('bash', { command: 'ls' })).reading).toEqual({ line: 'ls' });
  expect((await admittedWith('bash', { command: 'make' })).reading).toBeUndefined();
});

test.each([
  ['yes', { args: { path: '.' } }],
  ['no', { instead: { data: { denied: true } } }],
])('on a full disk the user decides whether a call runs without a way back: %s', async (kind, admission) => {
  const { workDir } = agentContext();
  const shown: CardContent[] = [];
  const context = toolContext({ workDir, toolRegistry: new ToolRegistry() });
  const gate = new Gate({
    toolContext: context,
    secrets,
    judge: { verdict: () => ({ action: 'run', category: 'delete' }), findOut },
    cards: { ask: async (content: CardContent) => shown.push(content) && { kind } },
    settings: () => ({}),
    audit() {},
    copies: { before: () => Promise.reject(new Error('ENOSPC: no space left on device, write')) },
    holder: kind,
    signal: context.abortSignal,
  } as never);
  expect(await gate.admit('file_delete', { path: '.' })).toMatchObject(admission);
  expect(shown).toMatchObject([{ reason: expect.stringContaining('磁盘满了') }]);
});
