import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { type Entry, fromBuffer } from 'yauzl';
import { agentContext } from '../../../../../testing/agent-run';
import { localStamp } from '../../../../base/data/shared/dates';
import type { DiagnosticsRequest } from '../../../../shell/bridge/shared/types';
import type { TaskHost } from '../task-host';
import { collectDiagnostics } from './collect';
import { exportDiagnostics } from './export';
import { sliceLog } from './log-slice';
import { maskMcpServerConfig } from './state-snapshot';

vi.mock('../../../../base/process/main/jobs', () => ({
  runJob: async (_name: string, data: never) => collectDiagnostics(data),
}));

const start = new Date('2026-03-05T09:00:00').getTime();
const KEY = 'sk-abcdefgh12345678';
const line = (at: number, text: string): string => `[${localStamp(new Date(at))}] [info] ${text}`;

let app: ReturnType<typeof agentContext>;
let path: string | null;
const host = { workDir: null, running: new Map() } as unknown as TaskHost;

beforeEach(() => {
  app = agentContext({ aiConfig: { baseUrl: 'https://api.example/v1?key=abc', apiKey: KEY, model: 'm' } });
  for (const folder of ['logs', 'agent-sessions']) mkdirSync(join(app.userData, folder));
  path = join(app.workDir, 'log.zip');
  const dialog = { save: async () => path };
  Object.assign(app.context.host, { dialog, app: { version: '1.2.3', isPackaged: true } });
  Object.assign(app.context.host.system, { reveal() {} });
});

const request = (exportTasks: DiagnosticsRequest['exportTasks'] = null): DiagnosticsRequest =>
  ({
    sessionHistory: [{ role: 'user', content: `用 ${KEY}` }],
    agentStats: { tokenUsage: { total: 5 }, toolStates: Object.fromEntries(Array(100).fill(1).entries()) },
    sessionPermissions: { write: true, exec: false },
    sessionId: 's',
    exportTasks,
  }) as unknown as DiagnosticsRequest;

/** Text by file name. */
function unpack(zipPath: string): Promise<Record<string, string>> {
  const files: Record<string, string> = {};
  return new Promise((resolve, reject) =>
    fromBuffer(readFileSync(zipPath), { lazyEntries: true }, (error, zip) => {
      if (error) return reject(error);
      zip.on('end', () => resolve(files));
      zip.on('entry', (entry: Entry) =>
        zip.openReadStream(entry, async (_failure, stream) => {
          const chunks: Buffer[] = [];
          for await (const chunk of stream!) chunks.push(chunk as Buffer);
          files[entry.fileName] = Buffer.concat(chunks).toString();
          zip.readEntry();
        }),
      );
      zip.readEntry();
    }),
  );
}

test('a log is cut to the time of the tasks, and stacks stay with their line', () => {
  const text = ['no stamp', line(start - 60_001, 'early'), line(start - 60_000, 'first'), '  at stack'];
  const late = [line(start + 60_000, 'last'), line(start + 61_000, 'late'), '  at late'];
  const slice = sliceLog([...text, ...late].join('\n'), { from: start, to: start });
  expect(slice.text.split('\n').map((entry) => entry.replace(/^\[.*\] /, ''))).toEqual([
    'first',
    '  at stack',
    'last',
    '',
  ]);
  expect(slice).toMatchObject({ kept: 3, cut: 4 });
});

test('chosen tasks bring their journal and their stretch of the log, without keys', async () => {
  const logged = `${line(start, '在')}\n${line(start, `DB_PASSWORD=${KEY}`)}\n${line(start + 9e6, '后')}\n`;
  writeFileSync(join(app.userData, 'logs/agent.log'), logged);
  const event = { type: 'tool_start', args: { apiKey: 'x', note: KEY }, _ts: start };
  const read = { type: 'tool_complete', toolName: 'read_app_data', data: { key: 'diaries', data: [{ text: '心事' }] } };
  const journal = [event, read].map((each) => JSON.stringify(each)).join('\n');
  writeFileSync(join(app.userData, 'agent-sessions/msg_1.jsonl'), `${journal}\n{"torn": "${KEY}`);
  const tasks = [{ taskId: 'msg_1', ts: start, prompt: '修' }];
  const long = { taskId: 'msg_2', ts: start, prompt: `${'修'.repeat(180)} https://me:${KEY}@x.cn` };
  const bad = [{ taskId: '../msg_1', ts: 1, prompt: '' }];
  expect(await exportDiagnostics(app.context, host, request([...tasks, long, ...bad]))).toEqual({
    success: true,
    path,
  });
  const files = await unpack(path!);
  expect(Object.keys(files).sort()).toEqual([
    'README.txt',
    'agent-state.json',
    'env.json',
    'main.log',
    'perfStats.json',
    'sessions.json',
    'tasks-msg_1.jsonl',
  ]);
  expect(JSON.stringify(files)).not.toContain(KEY);
  expect(files['tasks-msg_1.jsonl']).toContain('"args":{"apiKey":"***","note":"sk-***"}');
  expect(files['tasks-msg_1.jsonl']).toContain('"data":{"key":"diaries","data_count":1,"fields":["text"]}');
  expect(JSON.stringify(files)).not.toContain('me:');
  expect(files['main.log']).toBe(`${line(start, '在')}\n${line(start, 'DB_PASSWORD=***')}\n`);
  expect(JSON.parse(files['env.json']!)).toMatchObject({
    appVersion: '1.2.3',
    exportMode: 'selected',
    exportTasks: [tasks[0], { taskId: 'msg_2' }],
    exportTimelineCount: 1,
  });
  const stats = JSON.parse(files['perfStats.json']!);
  expect([stats.tokenUsage, Object.keys(stats.toolStates).length]).toEqual([{ total: 5 }, 100]);
  const state = JSON.parse(files['agent-state.json']!);
  expect(state.model).toEqual({ baseUrl: 'https://api.example/v1?key=***', model: 'm', thinkingDefault: false });
  expect(state.session.permissions).toEqual({ write: true });
  expect(files['README.txt']).toContain('已打包日志文件: main.log (切片 2 行 / 省略 2 行)');

  path = null;
  expect(await exportDiagnostics(app.context, host, request(bad))).toEqual({ success: false, cancelled: true });
});

test('where no package can be written, a text file takes its place', async () => {
  mkdirSync(path!);
  expect(await exportDiagnostics(app.context, host, request())).toEqual({
    success: true,
    path: path!.replace('.zip', '.txt'),
    fallback: true,
  });
  const text = readFileSync(path!.replace('.zip', '.txt'), 'utf8');
  expect(text).toContain('=== 任务统计 ===');
  expect(text).not.toContain(KEY);
});

test('of an MCP server only names leave, no values', () => {
  const secret = 'hunter2';
  const config = {
    url: `https://mcp.example/?token=${secret}&v=1`,
    args: ['serve', '--token', secret],
    headers: { 'X-Key': secret },
    env: { KEY: secret },
    clientSecret: secret,
    oauth: { accessToken: secret, refreshToken: '', scope: 'read' },
  };
  const masked = maskMcpServerConfig('docs', config);
  expect(JSON.stringify(masked)).not.toContain(secret);
  expect(masked).toMatchObject({
    transport: 'http',
    headerKeys: ['X-Key'],
    envKeys: ['KEY'],
    url: 'https://mcp.example/?token=***&v=1',
    oauth: { hasToken: true, hasRefreshToken: false, scope: 'read' },
  });
  expect(maskMcpServerConfig('odd', 'x')).toEqual({ name: 'odd', error: 'invalid-config' });
});
