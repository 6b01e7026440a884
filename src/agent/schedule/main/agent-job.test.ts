/*
 * Runs whole jobs against a local model server whose answers are queued beforehand, one for each
 * turn of the model. The tests then compare the outcome, the notices that the callback received
 * and the first request that the server got. A job's memory and the guidelines are real files in
 * the user data folder of the context.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { agentContext } from '../../../../testing/agent-run';
import { type ModelServer, startModelServer } from '../../../../testing/servers/chat-model';
import { DEFAULT_GUIDELINES } from '../../loop/main/default-guidelines';
import { type AgentJob, runAgentJob } from './agent-job';
import { jobMemoryFile, readJobMemory } from './job-memory';

let server: ModelServer;
// A new server for each test keeps queued answers and recorded requests apart.
beforeEach(async () => {
  server = await startModelServer();
});
afterEach(() => server.close());

/**
 * The cast hides that most fields are absent. The name is one of them, so the test of an automatic
 * notice compares with job.name rather than with a text.
 */
const job = { id: 'cj_1', payload: { prompt: '推荐一部电影' } } as AgentJob;
/**
 * An empty model name makes the configuration incomplete, which the test of failures uses.
 */
const app = (model = 'lorwen-chat') => agentContext({ aiConfig: { baseUrl: server.url, apiKey: '', model } });

test('a job works alone: it knows what it produced before, tells the user, and has no way out of the computer', async () => {
  const { context, userData } = app();
  const file = jobMemoryFile(userData, job.id);
  // Stands for what an earlier run has left behind.
  mkdirSync(dirname(file));
  writeFileSync(file, '- 2026-03-04 电影：海上钢琴师\n');
  server.answer(
    { calls: [{ name: 'job_memory_append', args: { text: '电影：天堂电影院' } }] },
    { calls: [{ name: 'notify', args: { title: '今晚看这部', body: '天堂电影院' } }] },
    { text: ['推荐《天堂电影院》'] },
  );
  const notices: unknown[] = [];
  const outcome = await runAgentJob(context, job, (...notice) => notices.push(notice));
  expect(outcome).toEqual({
    status: 'success',
    result: '后台任务完成：推荐《天堂电影院》',
    detail: '推荐《天堂电影院》',
  });
  expect(notices).toEqual([['今晚看这部', '天堂电影院']]);
  expect(readJobMemory(userData, job.id)).toContain('天堂电影院');
  // The first request is sent before any tool has run, so the older entry can only have come with
  // the prompt.
  const { messages, tools } = server.requests[0]!.body;
  expect(JSON.stringify(messages)).toContain('海上钢琴师');
  const names = tools!.map((tool) => tool.function.name);
  expect(names).toEqual(expect.arrayContaining(['file_read', 'read_app_data', 'write_app_data', 'job_memory_append']));
  // Matches parts of names, so that a tool added later fails here too if it could run commands,
  // reach the web or change files.
  expect(
    names.filter((name) => /bash|terminal|web|http|browser|file_write|edit|delete|workflow|agent/.test(name)),
  ).toEqual([]);
});

test('what a notice has no room for stands in the record', async () => {
  // 6 + 200 × 6 + 1 = 1207 characters, far more than the notice shows. The whole story ends with a
  // full stop, so the ellipsis expected below proves the cut.
  const story = `从前有一只猫${'，它走了很远'.repeat(200)}。`;
  server.answer({ calls: [{ name: 'notify', args: { title: '睡前故事', body: story } }] }, { text: ['故事发给你啦'] });
  const bodies: unknown[] = [];
  const { detail } = await runAgentJob(app().context, job, (_, body) => bodies.push(body));
  expect(detail).toBe(`睡前故事\n\n${story}\n\n故事发给你啦`);
  expect(bodies).toEqual([expect.stringMatching(/^从前.{290,}…$/)]);
});

test('a job whose last turn went into its notice is done', async () => {
  const look = { calls: [{ name: 'list_app_data_keys', args: {} }] };
  const told = { calls: [{ name: 'notify', args: { title: '吃药', body: '饭后两片' } }] };
  // Nine looks and one notice use up the ten turns of MAX_TURNS. No final answer follows, and the
  // text of the notice takes its place in the result.
  server.answer(...Array.from({ length: 9 }, () => look), told);
  expect(await runAgentJob(app().context, job, () => {})).toMatchObject({
    status: 'success',
    result: '后台任务完成：饭后两片',
  });
});

test('the line in the history has the words of the answer, without its marks', async () => {
  const answer = '## 本周复盘\n\n- **做成了**：跑步三次';
  server.answer({ text: [answer] });
  const notices: unknown[] = [];
  const outcome = await runAgentJob(app().context, job, (...notice) => notices.push(notice));
  // Only the short result loses the marks; the detail keeps the answer as the model wrote it.
  expect(outcome).toMatchObject({ result: '后台任务完成：本周复盘\n\n做成了：跑步三次', detail: answer });
  // The model has told nobody.
  expect(notices).toEqual([[job.name, '本周复盘\n\n做成了：跑步三次']]);
});

test('a run that fails says why', async () => {
  // Without a model the call throws before any request. A refusal by the server comes back as an
  // outcome instead, with the reason in its detail.
  await expect(runAgentJob(app('').context, job, () => {})).rejects.toThrow('AI 配置不完整，无法执行后台任务');
  server.answer({ status: 401, body: { error: { message: 'wrong key' } } });
  const { status, detail } = await runAgentJob(app().context, job, () => {});
  expect([status, detail]).toEqual(['failed', expect.stringMatching(/^任务结束：.*(wrong key|401)/s)]);
});

test('a job gets no rules for code and skills', async () => {
  const { context, userData } = app();
  // The same file holds the part that a job should get and the parts that it shouldn't, so both
  // checks below have something to find.
  writeFileSync(join(userData, 'LORWEN.md'), DEFAULT_GUIDELINES);
  server.answer({ text: ['好'] });
  await runAgentJob(context, job, () => {});
  const asked = JSON.stringify(server.requests[0]!.body.messages);
  expect(asked).toContain('## 沟通方式');
  expect(asked).not.toMatch(/编码准则|## 技能/);
});
