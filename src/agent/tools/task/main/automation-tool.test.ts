/*
 * Runs the automation tool against a job list in memory and looks at what it stores and says. That
 * list is shared by the whole file and grows from test to test: the first test needs it empty and
 * counts on the ids cj_0 to cj_7, while later ones look at the newest job or compare lengths.
 * Where a spec depends on the present, the clock is handed in as now.
 */
import { resolve } from 'node:path';
import { expect, test } from 'vitest';
import { toolContext } from '../../../../../testing/agent-run';
import type { CronJob } from '../../../../shell/store/shared/records';
import { AutomationTool } from './automation-tool';

const stored: CronJob[] = [];
const jobs = {
  listJobs: () => stored,
  async upsertJob(job: object) {
    const { name } = job as CronJob;
    if (!name) return { ok: false, error: 'name 不能为空' };
    // The given job is spread last, so an id that slipped through would win over the generated
    // one. That is how the first test can tell that the tool drops it.
    stored.push({ id: `cj_${stored.length}`, enabled: true, ...job } as CronJob);
    return { ok: true, job: stored.at(-1) };
  },
  // Only answers; the stored jobs stay as they are.
  deleteJob: async (id: string) => (id === 'cj_0' ? { ok: true } : { ok: false, error: '任务不存在' }),
};
const call = (args: object, parts: object = { jobs }) => new AutomationTool().call({ ...args }, toolContext(parts));
const job = { name: '喝水', type: 'every', spec: '30', executor: 'notify', payload: { title: '喝水' } };

test('jobs are created, never changed, listed and deleted', async () => {
  expect(await call({ action: 'list' })).toMatchObject({ message: '当前没有定时任务', data: { jobs: [] } });
  expect((await call({ action: 'create', job })).message).toBe('已创建定时任务「喝水」（ID: cj_0）');
  // Asks for the id of the first job, yet must end up as a second one, cj_1.
  await call({ action: 'create', job: { ...job, id: 'cj_0', type: 'at', spec: '2026-03-05T09:00' } });
  await call({ action: 'create', job: { ...job, type: 'at', spec: '2026-03-05' } });
  await call({ action: 'create', job: { ...job, spec: 45 } });
  // Months count from 0: this is 4 March 2026, 08:00 local time.
  const now = () => new Date(2026, 2, 4, 8);
  const work = { executor: 'agent_run', payload: { prompt: 'p', workspace: '报告' } };
  // The third spec names the zone +08:00 and is expected at 15:00 local time, so the expectation
  // needs the tests to run in that offset. 30 February doesn't exist, so its text is stored
  // unchanged.
  for (const spec of ['明晚8点', '明天下午3点', '2026-03-05T15:00:00+08:00', '2026-02-30T09:00'])
    await call({ action: 'create', job: { ...job, ...work, type: 'at', spec } }, { jobs, now, workDir: '/项目' });
  expect(stored.map(({ id, spec }) => [id, spec])).toEqual([
    ['cj_0', '30'],
    ['cj_1', String(new Date(2026, 2, 5, 9).getTime())],
    ['cj_2', String(new Date(2026, 2, 5).getTime())],
    ['cj_3', '45'],
    ['cj_4', String(new Date(2026, 2, 5, 20).getTime())],
    ['cj_5', String(new Date(2026, 2, 5, 15).getTime())],
    ['cj_6', String(new Date(2026, 2, 5, 15).getTime())],
    ['cj_7', '2026-02-30T09:00'],
  ]);
  // A relative workspace is stored as a whole path, counted from the workDir of the call.
  expect(stored.at(-1)!.payload).toEqual({ prompt: 'p', workspace: resolve('/项目/报告') });
  const { message } = await call({ action: 'list' });
  expect(message).toMatch(
    /^当前共 8 个定时任务：\n- 喝水（每 30 分钟，启用，ID: cj_0）\n- 喝水（一次性 2026\/3\/5 09:00:00，/,
  );
  expect(await call({ action: 'delete', jobId: 'cj_0' })).toMatchObject({ success: true, data: { jobId: 'cj_0' } });
});

test.each<[object, string]>([
  [{ action: 'create' }, 'create 操作需要 job 参数'],
  [{ action: 'create', job: { ...job, name: '' } }, '创建任务失败：name 不能为空'],
  [{ action: 'delete' }, 'delete 操作需要 jobId 参数'],
  [{ action: 'delete', jobId: 'x' }, '删除任务失败：任务不存在'],
])('%j fails in words', async (args, error) => {
  expect(await call(args)).toMatchObject({ success: false, error });
});

// The last column holds either the translated value or the spec as it was written, which leaves
// the verdict to the scheduler. From 08:00, an hour and a half leads to 09:30. Intervals are told
// in minutes, so two hours are 120.
test.each([
  ['at', '30分钟后', String(new Date(2026, 2, 4, 8, 30).getTime())],
  ['at', '再过一个半小时', String(new Date(2026, 2, 4, 9, 30).getTime())],
  ['at', 'in 2 hours', String(new Date(2026, 2, 4, 10).getTime())],
  ['at', '10点30分', '10点30分'],
  ['at', '30后', '30后'],
  // Midnight would be hours before, or after, what they mean.
  ['at', '明晚', '明晚'],
  ['at', '明天', '明天'],
  ['at', '2026-03-05T25:00', '2026-03-05T25:00'],
  ['every', '每隔2小时', '120'],
])('%s "%s" is told to the scheduler as %s', async (type, spec, told) => {
  const now = () => new Date(2026, 2, 4, 8);
  await call({ action: 'create', job: { ...job, type, spec } }, { jobs, now });
  expect(stored.at(-1)!.spec).toBe(told);
});

test('a moment that nobody can tell is refused with what can be written', async () => {
  // Refuses each job, so that only the wording of the refusal is looked at and nothing is stored.
  const refusing = { ...jobs, upsertJob: () => ({ ok: false, error: 'at 任务的时间戳无效（应为毫秒数字）' }) };
  const { error } = await call({ action: 'create', job: { ...job, type: 'at', spec: '过几天' } }, { jobs: refusing });
  expect(error).toMatch(/^创建任务失败：at 任务的时间戳无效（应为毫秒数字）。没看懂「过几天」.*30分钟后/);
});

// The first row has a payload written as JSON text, with "message" for the body and "false" as a
// text. The second has the fields that the scheduler writes, which are dropped without complaint,
// unlike other unknown names.
test.each([
  [
    { enabled: 'false', payload: '{"title":"喝水","message":"一大杯"}' },
    { enabled: false, payload: { title: '喝水', body: '一大杯' } },
  ],
  [{ createdAt: 1, lastRunAt: null, nextRunAt: 2, runningSince: null }, { payload: { title: '喝水' } }],
])('what stands within a job is understood as arguments are: %j', async (more, kept) => {
  expect(await call({ action: 'create', job: { ...job, ...more } })).toMatchObject({ success: true });
  expect(stored.at(-1)).toMatchObject(kept);
  expect(stored.at(-1)).not.toHaveProperty('nextRunAt');
});

test.each([
  [{ until: '18:00' }, 'until'],
  [{ enabled: 'maybe' }, 'enabled'],
  [{ payload: { title: '喝水', sound: 'loud' } }, 'sound'],
])('a job with what nobody would do isn’t created: %j', async (more, name) => {
  // Earlier tests have left jobs behind, so the length before and after is compared.
  const count = stored.length;
  const error = expect.stringMatching(new RegExp(`^创建任务失败：.*"${name}"`));
  expect(await call({ action: 'create', job: { ...job, ...more } })).toMatchObject({ success: false, error });
  expect(stored.length).toBe(count);
});
