import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join, relative } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { afterAll, expect, test } from 'vitest';
import type { Form } from '../../../src/shell/store/shared/forms';
import { keyInfo, STORE_KEYS } from '../../../src/shell/store/shared/keys';
import { apiConfigOf } from '../../../testing/agent-run';
import { Phone } from '../../../testing/devices/phone';
import { held, startModelServer, textOf } from '../../../testing/servers/chat-model';
import { type App, startApp } from '../../harness/app';
import { useRealClock } from '../../harness/clock';

// The agent asks by their times whether files have changed since it read them.
useRealClock();

/** Stands in all that the user has written, behind a name of its own each time. */
const WORD = 'Quokka';
const SEALED = /lwenc:v1:[A-Za-z0-9+/=]+/g;
const BASE64 = /[A-Za-z0-9+/]{16,}={0,2}/g;

const root = mkdtempSync(join(tmpdir(), 'clear-'));
afterAll(() => rmSync(root, { recursive: true, force: true, maxRetries: 20 }));

/** The smallest value of a form, with the word in each text. */
function sample(form: Form | undefined, word: string): unknown {
  if (form === undefined || form === 'text') return word;
  if (form === 'number') return 1;
  if (form === 'flag') return true;
  if (Array.isArray(form)) return [sample(form[0], word)];
  const fields = Object.entries(form as Record<string, Form>);
  const known = fields.map(([name, field]) => [name.replace(/\?$/, '').replace('*', word), sample(field, word)]);
  return { ...Object.fromEntries(known), note: word };
}

function* filesIn(folder: string): Generator<string> {
  for (const entry of readdirSync(folder, { withFileTypes: true })) {
    const path = join(folder, entry.name);
    if (entry.isDirectory()) yield* filesIn(path);
    else if (entry.isFile()) yield path;
  }
}

/** Where the word still stands, in whatever form: in a name, plain, in UTF-16, in Base64 or encrypted with our key. */
function traces({ userData, main }: Pick<App, 'userData' | 'main'>): string[] {
  return [...filesIn(userData)].flatMap((path) => {
    const bytes = readFileSync(path);
    const text = bytes.toString('latin1');
    const opened = (text.match(SEALED) ?? []).map((sealed) => main.secrets.decrypt(sealed, 'sealed'));
    const decoded = (text.match(BASE64) ?? []).map((code) => Buffer.from(code, 'base64').toString('latin1'));
    const all = [path, text, bytes.toString('utf16le'), bytes.subarray(1).toString('utf16le'), ...opened, ...decoded];
    const at = all.find((part) => part.includes(WORD))?.match(new RegExp(`.{0,40}${WORD}.{0,60}`, 's'))?.[0];
    return at ? `${relative(userData, path)}: ${at}` : [];
  });
}

test('who clears all data with the backups leaves no word of theirs, whatever was under way', async () => {
  const late = held({ text: [`${WORD} late answer`] });
  const facts = held({ text: [JSON.stringify({ facts: [{ content: `${WORD} late fact`, tags: ['x'] }] })] });
  const server = await startModelServer((request) => {
    if (!textOf(request).includes('runs a loop') || request.body.messages.some(({ role }) => role === 'tool'))
      return late.answer;
    const loop = (file: string) => `while true; do echo ${WORD} >> ${file}; sleep 0.05; done`;
    return {
      calls: [
        { name: 'terminal', args: { action: 'spawn', command: loop('terminal.txt') } },
        { name: 'bash', args: { command: loop('command.txt') } },
      ],
    };
  });
  server.remember(() => facts.answer);

  const userData = join(root, 'data');
  const workDir = join(root, 'work');
  mkdirSync(workDir, { recursive: true });
  const data = Object.fromEntries(
    Object.keys(STORE_KEYS).map((key) => [key, sample(keyInfo(key).form, `${WORD} ${key}`)]),
  );
  for (const key of ['dataReplacement', 'appMode', 'appTheme', 'proxyConfig', 'heartbeatConfig']) delete data[key];
  const { url: baseUrl } = server;
  const job = { name: `${WORD} job`, type: 'every', spec: '1', enabled: true, executor: 'agent_run', nextRunAt: 1 };
  Object.assign(data, {
    aiConfig: { baseUrl, apiKey: `${WORD} key`, model: 'm' },
    aiUtilityModel: { baseUrl, apiKey: `${WORD} key`, model: 'm' },
    changelogReadVersion: undefined,
    cronJobs: [
      { ...job, id: 'cj_1', payload: { prompt: `${WORD} prompt`, workspace: workDir }, nextRunAt: Date.now() },
    ],
    agentChatHistory_s1: [{ timestamp: 1, role: 'user', content: `${WORD} said` }],
    agentLastTaskState_s1: { prompt: `${WORD} task` },
    agentSessions: { s1: { name: WORD } },
  });
  const archive = [
    { type: 'meta', taskId: 't', prompt: WORD },
    {
      type: 'turn',
      turn: 1,
      ts: Date.now(),
      messages: [
        { role: 'user', content: `${WORD} is ill` },
        { role: 'assistant', content: 'Oh' },
      ],
    },
  ];
  const files = {
    'agent-sessions/t.archive.jsonl': archive.map((line) => `${JSON.stringify(line)}\n`).join(''),
    'a-file-of-the-next-version/deep/x.json': WORD,
    'data/tasks.corrupt-20260101-101010-000': WORD,
    'data/Old Name With Blanks.json': `"${WORD}"`,
    'workmode-assets/a.png': WORD,
    'security/sensitive-rules.json': JSON.stringify({
      rules: [{ id: 'u-1', name: WORD, capability: 'keyword', keywords: [WORD], decision: 'mask' }],
    }),
    'backups/2026-03-05/task/a.txt': WORD,
    'memory/facts.json': JSON.stringify({ facts: [{ id: 'f', content: WORD, tags: [] }], meta: {} }),
    'mcp-config.json': JSON.stringify({ mcpServers: { [WORD]: { command: 'x', disabled: true } } }),
    'persona.md': WORD,
    'LORWEN.md': WORD,
  };
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(dirname(join(userData, name)), { recursive: true });
    writeFileSync(join(userData, name), text);
  }

  const app = await startApp({ userData, data: JSON.parse(JSON.stringify(data)) });
  const { page } = app;
  await page.evaluate((word) => localStorage.setItem('tasks', JSON.stringify([{ id: 'old', text: word }])), WORD);
  const run = (startMessageId: string, prompt: string) =>
    page.evaluate((request) => void window.lorwen.ipc.invoke('agent-run', request as never), {
      apiConfig: apiConfigOf(server),
      workDir,
      prompt,
      startMessageId,
      sessionPermissions: { exec: true, write: true },
    });
  await page.evaluate(() =>
    window.lorwen.ipc.on('agent-progress', (event) => {
      if (event.type !== 'confirm_request') return;
      void window.lorwen.ipc.invoke('agent-confirm-response', { confirmId: event.confirmId, confirmed: true });
    }),
  );
  await run('m1', `${WORD} waits`);
  await run('m2', `${WORD} runs a loop`);
  await expect.poll(() => existsSync(join(workDir, 'command.txt'))).toBe(true);
  await page.evaluate(() => void window.lorwen.ipc.invoke('memory-deep-memory-scan'));
  await app.go('ai');
  await page.fill('#ai-input', `${WORD} hello`);
  await page.press('#ai-input', 'Enter');
  await page.fill('#ai-input', `${WORD} draft`);
  const asked = (text: string) => () => server.requests.some((request) => textOf(request).includes(text));
  for (const text of ['waits', 'hello', 'prompt']) await expect.poll(asked(text)).toBe(true);
  await expect.poll(() => server.memoryRequests.length).toBeGreaterThan(0);

  await page.evaluate(() => void window.clearAllData?.());
  await page.check('#confirm-option-box');
  const reloaded = page.waitForEvent('load');
  await page.click('#confirm-ok');
  await app.told('所有数据已清空');
  const sizes = () => ['terminal.txt', 'command.txt'].map((name) => statSync(join(workDir, name)).size);
  const ended = sizes();
  late.give();
  facts.give();
  await reloaded;
  await pause(7000); // The day's first backup is written by then.
  expect(sizes()).toEqual(ended);
  await page.evaluate(() => window.lorwen.ipc.invoke('save-backup-file'));
  await app.quit();
  expect(traces(app)).toEqual([]);
});

test('whoever goes on after clearing finds that everything works as before', async () => {
  const server = await startModelServer((request) =>
    request.body.messages.some(({ role }) => role === 'tool')
      ? { text: ['好了'] }
      : { calls: [{ name: 'file_write', args: { file_path: 'a.txt', content: '好' } }] },
  );
  server.remember({ text: ['{"facts":[{"content":"喜欢喝茶","tags":["茶"]}]}'] });
  const { url: baseUrl } = server;
  const aiConfig = { baseUrl, apiKey: 'k', model: 'm' };
  const app = await startApp({ data: { aiConfig, aiUtilityModel: aiConfig } as never });
  const { page, userData } = app;
  const workDir = mkdtempSync(join(root, 'later-'));
  const work = async (name: string): Promise<void> => {
    const ask = {
      apiConfig: { ...apiConfigOf(server), utilityModel: aiConfig },
      workDir,
      prompt: '写一个文件',
      startMessageId: name,
      sessionPermissions: { exec: true, write: true },
    };
    const answers = await page.evaluate(
      async ([request, id]) => {
        const { ipc } = window.lorwen;
        const spec = String(Date.now() + 1000);
        const job = { name: id, type: 'at', spec, enabled: true, executor: 'notify', payload: { title: id } };
        return [
          await ipc.invoke('agent-run', request as never),
          await ipc.invoke('cron-upsert', job as never),
          await ipc.invoke('security:sensitive-save-entry', { name: id, plaintext: 'secret' } as never),
          await ipc.invoke('security:verify-audit'),
          await ipc.invoke('persona-save', `你是${id}`, '' as never),
          await ipc.invoke('sync-set-enabled', true),
        ];
      },
      [ask, name] as const,
    );
    const ok = { ok: true };
    expect(answers).toMatchObject([{ success: true, result: '好了' }, { success: true }, ok, ok, ok, ok]);
    const { port, code } = await page.evaluate(async () => {
      const { ipc } = window.lorwen;
      return { port: (await ipc.invoke('sync-get-status')).port!, code: (await ipc.invoke('sync-begin-pairing')).code };
    });
    const phone = new Phone(name, port, Date.now);
    await phone.pair(code);
    phone.edit('tasks', [{ id: name, text: name }]);
    await phone.sync();
    await expect.poll(() => app.main.store.read('tasks')).toMatchObject([{ text: name }]);
    const written = ['memory/daily', 'agent-usage-ledger.json', 'agent-sessions', '.agent-snapshots/history.json'];
    const missing = () => written.filter((file) => !existsSync(join(userData, file)));
    await expect.poll(missing).toEqual([]);
  };
  await work('first');
  await page.evaluate(() => void window.clearAllData?.());
  await page.check('#confirm-option-box');
  const reloaded = page.waitForEvent('load');
  await page.click('#confirm-ok');
  await reloaded;
  await work('second');
  const runs = () => page.evaluate(() => window.lorwen.ipc.invoke('cron-runs', undefined as never));
  await expect.poll(runs).toMatchObject({ runs: [{ jobName: 'second', status: 'success' }] });
});
