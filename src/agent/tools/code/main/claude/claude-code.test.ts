import { mkdirSync, readdirSync, writeFileSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { agentContext, toolContext } from '../../../../../../testing/agent-run';
import type { JsonRecord } from '../../../../../base/data/shared/objects';
import type { AgentProgressEvent } from '../../../../../shell/bridge/shared/types';
import { RuleEngine } from '../../../../security/main/rules/rule-engine';
import type { ToolContext } from '../../../main/context';
import { TaskClock } from '../../../main/task-clock';
import { type ClaudeCodeOptions, ClaudeCodeTool } from './claude-code-tool';
import { cliEnvironment, cliPermissions, rulePath, writeSettings } from './cli-settings';

const rules = vi.hoisted(() => ({ file: [] as object[] }));
vi.mock('../../../../security/main/security', async (original) => ({
  ...(await original<object>()),
  getRulesSnapshot: () => new RuleEngine({ file: { rules: rules.file } }),
}));

/**
 * A program that speaks as the CLI does. `steps` is code that runs once the task has come: `say(frame)` prints, `ask(id,
 * tool, input)` wants a permission, `answers` holds what came back, `heard(n)` waits for that many.
 */
async function delegate(steps: string, parts: Partial<ToolContext> = {}, options: ClaudeCodeOptions = {}) {
  const { workDir, userData } = agentContext();
  mkdirSync(join(userData, 'data'));
  const cli = join(workDir, '..', 'cli.js');
  writeFileSync(
    cli,
    `#!${process.execPath}
const lines = require('node:readline').createInterface({ input: process.stdin });
const say = (frame) => console.log(typeof frame === 'string' ? frame : JSON.stringify(frame));
const ask = (request_id, tool_name, input = {}) =>
  say({ type: 'control_request', request_id, request: { subtype: 'can_use_tool', tool_name, input, tool_use_id: 'u' + request_id } });
const done = (result, more) => say({ type: 'result', result, ...more });
const answers = [];
let wake = () => {};
const heard = async (count) => { while (answers.length < count) await new Promise((next) => { wake = next; }); };
let task;
lines.on('line', (line) => {
  const frame = JSON.parse(line);
  if (frame.type !== 'user') { answers.push(frame.response); return wake(); }
  task = frame.message.content;
  (async () => { ${steps} })();
});`,
    { mode: 0o755 },
  );
  const events: AgentProgressEvent[] = [];
  const context = toolContext({ workDir, appDataDir: userData, onProgress: (event) => events.push(event), ...parts });
  const result = await new ClaudeCodeTool({ cliPath: cli, ...options }).call({ prompt: '写诗\n两行' }, context);
  return { result, events, answers: () => JSON.parse(String(result.result)) as JsonRecord[] };
}
const TELL = 'done(JSON.stringify(answers.map((a) => a.response ?? a)));';

test('a task goes to the CLI whole, and what it does is told', async () => {
  const { result, events } = await delegate(`
    say('odd line');
    say({ type: 'assistant', message: { content: [{ type: 'text', text: '好' }, { type: 'tool_use', name: 'Read', input: { a: 1 } }] } });
    say({ type: 'user', message: { content: [{ type: 'tool_result', content: ['x'], is_error: true }] } });
    const settings = process.argv[process.argv.indexOf('--settings') + 1];
    const { permissions } = JSON.parse(require('node:fs').readFileSync(settings, 'utf8'));
    done([task, permissions.deny.includes('Read(//etc/**)'), process.argv.at(-1).includes('transactions.json')].join());`);
  expect(result).toMatchObject({ success: true, result: '写诗\n两行,true,true', toolCalls: 1 });
  expect(events.map((event) => ('subtype' in event ? event.subtype : event.type))).toEqual([
    'text',
    'tool_start',
    'tool_result',
    'result',
  ]);
  expect(readdirSync(tmpdir()).filter((name) => name.startsWith(`claude-settings-${process.pid}-`))).toEqual([]);
});

test('a project has no say in what the CLI may do, and what it says of itself is read', async () => {
  const { workDir } = agentContext();
  writeFileSync(join(workDir, 'CLAUDE.md'), 'x');
  const { result } = await delegate(
    `const { argv, env } = process;
    done([argv[argv.indexOf('--setting-sources') + 1], /CLAUDE\\.md/.test(argv.at(-1)), env.CLAUDE_CODE_DISABLE_BACKGROUND_TASKS].join());`,
    { workDir },
  );
  expect(result.result).toBe('user,true,1');
});

test('each action is asked about in its turn; two denials in a row end what it is about', async () => {
  const asked: string[] = [];
  const { answers } = await delegate(
    `ask(1, 'Bash', { command: 'a' }); ask(2, 'mcp__x__y'); ask(2, 'mcp__x__y'); ask(3, 'Write'); ask(4, 'Read', { file_path: '/x' });
    ask(5, 'NotebookEdit', { notebook_path: '/secret' }); ask(6, 'Edit');
    say({ type: 'control_request', request_id: 7, request: { subtype: 'other' } });
    await heard(7); ${TELL}`,
    {
      checkNeedsConfirmation: (tool) => tool !== 'file_read',
      refusalOf: async (_, input) => ((input as JsonRecord).path === '/secret' ? '不许碰' : null),
      async requestConfirmation(tool, _input, always) {
        asked.push(`${tool}${always ? '!' : ''}`);
        if (tool === 'file_edit') throw new Error('gone');
        return tool === 'bash' ? { reading: { line: 'ls', env: { A: '1' }, folder: '/w' } } : null;
      },
    },
  );
  const [other, ...rest] = answers().sort((a, b) => Number('error' in b) - Number('error' in a));
  expect(other).toMatchObject({ error: 'lorwen host does not support control subtype: other' });
  expect(rest).toMatchObject([
    {
      behavior: 'allow',
      updatedInput: { command: expect.stringMatching(/'\/w'.*-i 'A=1' sh -c 'ls'/) },
      toolUseID: 'u1',
    },
    { behavior: 'deny', interrupt: false },
    { behavior: 'deny', interrupt: true },
    { behavior: 'allow', updatedInput: { file_path: '/x' } },
    { behavior: 'deny', message: '不许碰', interrupt: false },
    { behavior: 'deny', interrupt: false },
  ]);
  expect(asked).toEqual(['bash', 'mcp__x__y!', 'file_write', 'file_edit']);
});

test('the CLI’s own questions show their choices, and the answers go back as it expects them', async () => {
  const questions = [
    {
      question: '哪种风格？',
      header: '风格',
      options: [{ label: '简洁', description: '只有表格' }, { label: '图文' }],
    },
    { question: '要哪些月份？', options: [{ label: '一月' }, { label: '二月' }], multiSelect: true },
  ];
  const asked: unknown[] = [];
  const given = ['简洁：只有表格', '一月和二月', null];
  const { answers } = await delegate(
    `const questions = ${JSON.stringify(questions)};
    ask(1, 'AskUserQuestion', { questions }); ask(2, 'AskUserQuestion', { questions }); await heard(2); ${TELL}`,
    {
      async askUser(...question) {
        asked.push(question);
        return given.shift() ?? null;
      },
    },
  );
  expect(asked.slice(0, 2)).toEqual([
    ['哪种风格？', ['简洁：只有表格', '图文'], true],
    [expect.stringContaining('可以多选'), ['一月', '二月'], true],
  ]);
  expect(answers()).toMatchObject([
    {
      behavior: 'allow',
      updatedInput: { questions, answers: { '哪种风格？': '简洁', '要哪些月份？': '一月和二月' } },
    },
    { behavior: 'deny', message: expect.stringContaining('自行决定'), interrupt: false },
  ]);
});

test.each<[string, string, object, ClaudeCodeOptions?]>([
  ['a program that isn’t one', 'process.exit(126)', { error: expect.stringContaining('--allow-scripts=') }],
  ['an error with exit code 0', `done('半个', { is_error: true })`, { success: false, result: '半个' }],
  [
    'work that was broken off',
    `say({ type: 'assistant', message: { content: [{ type: 'text', text: '先改' }] } });
    done(undefined, { subtype: 'error_during_execution', is_error: false })`,
    { success: false, result: '先改', error: 'Claude Code 报告任务没有完成' },
  ],
  ['a plain success', `done('好', { subtype: 'success', is_error: false })`, { success: true, result: '好' }],
  [
    'a bad end',
    `process.stderr.write('坏了', () => process.exit(3))`,
    {
      error: expect.stringMatching(
        /退出码 3\)\n参数: \["--out.*\nshell: false .*\nstdin 已喂入: true\nprompt 长度: 5\nstderr: 坏了/,
      ),
    },
  ],
  [
    'a version that lacks an option',
    `process.stderr.write("error: unknown option '--setting-sources'", () => process.exit(1))`,
    { error: expect.stringContaining('版本太旧') },
  ],
  [
    'what the user didn’t want',
    `ask(1, 'Write'); ask(2, 'Write'); await heard(2); done('', { is_error: true })`,
    { error: expect.stringContaining('用户接连拒绝') },
  ],
  [
    'a login that is missing',
    `done('Not logged in · Please run /login', { is_error: true })`,
    { error: expect.stringContaining('还没有登录') },
  ],
  ['a CLI that stays', `setInterval(() => {}, 1e6); done('好')`, { success: true, result: '好' }, { exitGraceMs: 50 }],
  ['silence', 'setInterval(() => {}, 1e6)', { error: expect.stringContaining('空闲看门狗') }, { idleTimeoutMs: 400 }],
  ['what the system refuses at once', '', { error: expect.stringContaining('--allow-scripts=') }, { cliPath: '\0' }],
  ['no program', '', { error: expect.stringContaining('无法启动 Claude Code') }, { cliPath: '/nowhere/claude' }],
])('%s is told as it is', async (_, steps, outcome, options) => {
  expect((await delegate(steps, {}, options)).result).toMatchObject(outcome);
});

test('the time in which the user is asked doesn’t count', async () => {
  const clock = new TaskClock();
  clock.pause();
  const { result } = await delegate(`done('好')`, { clock }, { absTimeoutMs: 1 });
  expect(result).toMatchObject({ success: true, result: '好' });
});

test('a cancelled task answers nothing more', async () => {
  const stop = new AbortController();
  const answer = vi.fn();
  const { result } = await delegate(`ask(1, 'Bash'); ask(2, 'Bash'); await heard(1); done('answered')`, {
    abortSignal: stop.signal,
    checkNeedsConfirmation: () => true,
    requestConfirmation() {
      answer();
      stop.abort();
      return new Promise(() => {});
    },
  });
  expect(result.error).toContain('用户取消了任务');
  expect(answer).toHaveBeenCalledOnce();
});

test('the model is passed on only where the CLI can speak with it', () => {
  const keyFor = (baseUrl: string) => {
    const env = cliEnvironment({ apiConfig: { baseUrl, apiKey: 'k', model: 'm' } as never });
    return env.ANTHROPIC_BASE_URL === process.env.ANTHROPIC_BASE_URL ? null : env.ANTHROPIC_BASE_URL;
  };
  expect(keyFor('https://a.example/v1')).toBeNull();
  expect(keyFor('https://a.example/anthropic/v1/')).toBe('https://a.example/anthropic');
  expect([rulePath('/etc'), rulePath('C:\\Windows')]).toEqual(['//etc', '//c/Windows']);
});

test("the user's rules for files reach the CLI, which reads its folder without asking", () => {
  const rule = (matcher: string, action = 'deny', more = {}) => ({ id: matcher, matcher, action, ...more });
  rules.file = [
    rule('/projects/plan.md'),
    rule('**/*.pem', 'deny', { op: 'read' }),
    rule('**salary**', 'deny', { op: 'read' }),
    rule('C:\\off', 'deny', { enabled: false }),
    rule('D:\\taxes\\**', 'deny', { op: 'write' }),
    rule('~/notes/open.md', 'allow'),
    rule('~/notes/**'),
    rule('/projects/draft.md', 'ask', { op: 'read' }),
  ];
  const { deny, ask } = cliPermissions(toolContext({ appDataDir: null }));
  rules.file = [];
  expect(deny).toEqual(expect.arrayContaining(['Edit(//**/.ssh/**)', 'Read(//**/.netrc)', 'Read(//**/.aws/**)']));
  expect(deny.slice(-5)).toEqual([
    'Read(//projects/plan.md)',
    'Read(//**/*.pem)',
    'Read(//**/*salary*)',
    'Edit(//projects/plan.md)',
    'Edit(//d/taxes/**)',
  ]);
  expect(ask).toContain('Read(//**/.npmrc)');
  const notes = `${rulePath(homedir())}/notes/**`;
  // Whatever else the user has allowed it.
  expect(ask).toEqual(expect.arrayContaining(['Write', 'WebFetch', ...(process.platform === 'win32' ? [] : ['Bash'])]));
  expect(ask.filter((entry) => entry.includes('(')).slice(0, 3)).toEqual([
    `Read(${notes})`,
    'Read(//projects/draft.md)',
    `Edit(${notes})`,
  ]);
});

test('without its permissions the CLI does not start', () => {
  const context = toolContext({ appDataDir: null });
  vi.stubEnv('TMPDIR', '/nowhere');
  expect(() => writeSettings(context)).toThrow('Claude Code 没有启动');
  vi.unstubAllEnvs();
});
