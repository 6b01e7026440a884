/*
 * Runs the real scheduler on a simulated disk, clock and executor, so that months with sleeps,
 * crashes and wrong clocks pass in one test. A test moves `clock`, calls `scan`, and settles the
 * runs in `open` through `end`; `start` stands for a restart that keeps only `disk`. Expectations
 * read the stored runs and jobs, or `ended` for what was reported. All this state is shared, so
 * beforeEach sets it up anew.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { addDays, localDateStr } from '../../../base/data/shared/dates';
import { deepFreeze, jsonCopy } from '../../../base/data/shared/objects';
import type { CronJobInput } from '../../../shell/bridge/shared/types';
import type { CronJob, CronRun } from '../../../shell/store/shared/records';
import { DAILY_REVIEW, FIRST_REVIEW } from '../shared/daily-review';
import type { JobFiles } from './job-store';
import { type Outcome, Scheduler } from './scheduler';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;
const log = { info() {}, warn() {}, error() {} };
const fine: Outcome = { status: 'success', result: '好了', detail: '好了' };
const broken: Outcome = { status: 'failed', result: '没有网络', detail: '没有网络' };

/** What is on the disk: it outlives the application. */
let disk: Record<string, unknown>;
/**
 * The scheduler's time in ms. It moves only when a test moves it.
 */
let clock: number;
/**
 * Runs that have begun and not ended; each stays pending until its `end` is called.
 */
let open: { job: CronJob; end(outcome: Outcome): void }[];
let ended: CronRun[];
/**
 * How many updates the disk still takes before it throws.
 */
let writesLeft: number;
let scheduler: Scheduler;
const zone = process.env.TZ;

/** A new start of the application; the one before was killed and does nothing any more. */
function start(): Scheduler {
  // There is no scheduler yet the first time.
  scheduler?.stop();
  open = [];
  writesLeft = Number.POSITIVE_INFINITY;
  const files = {
    read: (key: string) => disk[key] ?? null,
    update: (key: string, change: (value: unknown) => unknown) => {
      // Counts down on each update, also one that changes nothing: with 0 left, the next one
      // throws.
      if (writesLeft-- <= 0) throw new Error('ENOSPC');
      // The copy cuts ties with the scheduler's own objects, as a file would, and freezing makes a
      // later write to a stored record throw.
      disk[key] = deepFreeze(jsonCopy(change(disk[key] ?? null)));
    },
  } as JobFiles;
  // Ties this scheduler to its own list. Runs that it began stay out of the next one's `open`, so
  // after a restart they never settle, like those of a killed process.
  const runs = open;
  scheduler = new Scheduler({
    files,
    log,
    now: () => new Date(clock),
    isQuitting: () => false,
    execute: (job) => new Promise((end) => runs.push({ job, end })),
    onRun: (_, run) => ended.push(run),
  });
  scheduler.start();
  return scheduler;
}

/**
 * A text without an offset is read in the zone in force, so TZ has to be set first.
 */
const at = (time: string) => {
  clock = new Date(time).getTime();
};
const end = async (outcome = fine) => {
  for (const run of open.splice(0)) run.end(outcome);
  // Lets the scheduler's continuations of the settled promises run before the test looks at the
  // result.
  await new Promise(setImmediate);
};
/**
 * A valid notify job unless `more` overrides it. Returns the id, or fails the test with the
 * scheduler's reason.
 */
const add = async (type: CronJob['type'], spec: string | number, more = {}) => {
  const job = { name: type, type, spec: String(spec), executor: 'notify', payload: { title: 't' }, ...more };
  const answer = await scheduler.upsertJob(job as CronJobInput);
  return answer.ok ? answer.job.id : expect.unreachable(answer.error);
};
const statuses = () => scheduler.listRuns().map(({ status }) => status);
/**
 * null stands for a job that stays in the list with no time to come.
 */
const due = () => scheduler.listJobs().map(({ nextRunAt }) => nextRunAt && new Date(nextRunAt));

beforeEach(() => {
  disk = {};
  ended = [];
  at('2026-03-05T08:00');
  start();
});
afterEach(() => {
  scheduler.stop();
  process.env.TZ = zone;
});

/** What may happen on a day, at the hour given; each brings the clock on to where it ends. */
const TROUBLES: Record<string, { hour: number; happen(random: number): Promise<void> | void }> = {
  'sleeps over the time': {
    hour: 8,
    happen: (random) => {
      clock += Math.floor(random * 5 * HOUR);
    },
  },
  'is off for days': {
    hour: 6,
    happen: (random) => {
      clock += Math.floor(random * 4 * DAY);
      start();
    },
  },
  'is killed in mid-run': {
    hour: 8.5,
    // The scan at 08:30 begins the run, and nothing ends it before the restart.
    happen: () => {
      scheduler.scan();
      clock += MINUTE;
      start();
    },
  },
  'is killed between two writes': {
    hour: 8.5,
    happen: async (random) => {
      scheduler.scan();
      // Leaves 0, 1 or 2 updates for the end of the run, so the kill falls before, between or
      // after them.
      writesLeft = Math.floor(random * 3);
      clock += MINUTE;
      await end();
      start();
    },
  },
  'has a clock three hours ahead': { hour: 5, happen: () => wrongClock(3 * HOUR) },
  'has a clock weeks ahead': { hour: 14, happen: () => wrongClock(20 * DAY) },
  'has a clock days behind': { hour: 14, happen: () => wrongClock(-3 * DAY) },
  'starts with a clock of the next year': { hour: 14, happen: () => wrongClock(365 * DAY, start) },
};

/**
 * Shifts the clock, lets an hour pass and takes the shift back, so the hour itself stays. Three
 * hours ahead at 05:00 shows 08:00 to 09:00, which passes 08:30 too early, and then 06:00. `begin`
 * can restart the application while the clock is wrong.
 */
async function wrongClock(error: number, begin = () => {}) {
  clock += error;
  begin();
  await pass(HOUR);
  clock -= error;
}

/** The computer is awake; every scan finds a clock that went on by some minutes, at night by an hour. */
async function pass(ms: number) {
  // From 05:00 to 13:59 a step is ten minutes, otherwise an hour. The last step may go past
  // `until`.
  for (
    const until = clock + ms;
    clock < until;
    clock += Math.abs(new Date(clock).getHours() - 9) < 5 ? 10 * MINUTE : HOUR
  ) {
    scheduler.scan();
    if (open.length > 0) await end();
  }
}

test('a job for weekdays at 08:30 keeps its time for months, whatever happens', async () => {
  // New York changes its clocks in March and November, so 08:30 isn't a fixed number of ms after
  // the day before's.
  process.env.TZ = 'America/New_York';
  at('2026-02-15T12:00');
  start();
  await add('cron', '30 8 * * 1,2,3,4,5');
  const first = clock;
  const records = new Map<string, CronRun & { day: string; time: string }>();
  const names = Object.keys(TROUBLES);
  const happened: string[] = [];
  // A fixed seed gives the same troubles in each run, so a failure can be repeated.
  let seed = 7;
  const random = () => {
    seed = (seed * 48_271) % 2_147_483_647;
    return seed / 2_147_483_647;
  };
  while (clock < new Date('2026-11-20T00:00').getTime()) {
    if (localDateStr(new Date(clock)) === '2026-06-10') process.env.TZ = 'Asia/Tokyo';
    const midnight = addDays(new Date(clock), 1).getTime();
    // The index goes up to twice the number of names; the upper half finds none, which leaves
    // about every other day without trouble.
    const name = names[Math.floor(random() * names.length * 2)];
    if (name) {
      const { hour, happen } = TROUBLES[name]!;
      // Waits for the trouble's hour, or not at all if that has passed: on the first day the clock
      // already stands at 12:00.
      await pass(Math.max(0, addDays(new Date(clock), 0).getTime() + hour * HOUR - clock));
      happened.push(`${localDateStr(new Date(clock))} ${name}`);
      await happen(random());
    }
    // A trouble can last beyond midnight, which would make the rest negative; ten minutes at least
    // keep the loop going.
    await pass(Math.max(10 * MINUTE, midnight - clock));
    // Collected as the days go by, since the store keeps only the newest 200 runs. Day and time
    // are also worked out here, in the zone in force, before a change of zone could shift them.
    for (const run of scheduler.listRuns())
      if (!records.has(run.id)) {
        const [day, time] = new Date(run.startedAt).toLocaleString('sv').split(' ');
        records.set(run.id, { ...run, day: day!, time: time! });
      }
  }
  const runs = [...records.values()];
  const wrong: string[] = [];
  for (let day = addDays(new Date(first), 1); day.getTime() < clock - DAY; day = addDays(day, 1)) {
    const date = localDateStr(day);
    const done = runs.filter((run) => run.day === date && run.status === 'success');
    // One missed record can account for several days: started on Tuesday 08:30 and finished on
    // Thursday 12:00, it covers Tuesday, Wednesday and Thursday. A day counts only if the record
    // ends after 10:00 on it.
    const isMissed = runs.some(
      ({ status, startedAt, finishedAt }) =>
        status === 'missed' && startedAt < day.getTime() + DAY && finishedAt > day.getTime() + 10 * HOUR,
    );
    // Sunday is 0 and Saturday 6, and both leave no remainder.
    const isWeekday = day.getDay() % 6 !== 0;
    // A weekday needs exactly one success, between 08:30 and 10:40, or none and a missed record; a
    // weekend day needs none. The span allows for two hours of lateness and one ten-minute step.
    const isRight = isWeekday
      ? done.length === 1
        ? done[0]!.time >= '08:30' && done[0]!.time <= '10:40'
        : done.length === 0 && isMissed
      : done.length === 0;
    if (!isRight) wrong.push(`${date}: ${done.map(({ time }) => time)}`);
  }
  // The troubles are compared only when a day is wrong, so that the failure message lists them.
  expect({ wrong, happened: wrong.length > 0 ? happened : [] }).toEqual({ wrong: [], happened: [] });
  // Cuts off the date and its space, to prove that each kind of trouble came up at least once.
  expect(new Set(happened.map((text) => text.slice(11)))).toEqual(new Set(names));
});

// The columns are type, spec, first due time, time of the late scan, statuses newest first, and
// next due time. An interval counts on from the late run: 30 minutes after 10:30 is 11:00. In the
// hourly row, 12:00 is made up for while 09:00 to 11:00 share one missed record. At the end,
// undefined means that the job is gone, null that it stays without a time.
test.each([
  ['an hour late after a sleep: done at once', 'every', 30, '08:30', '09:30', ['success'], '10:00'],
  ['two hours late to the millisecond', 'every', 30, '08:30', '10:30', ['success'], '11:00'],
  ['after a night without the computer: once', 'every', 720, '20:00', '23:30', ['success'], '2026-03-06T11:30'],
  [
    'the newest time of the last two hours is made up for',
    'cron',
    '0 * * * *',
    '09:00',
    '12:10',
    ['success', 'missed'],
    '13:00',
  ],
  ['once, and gone', 'at', Date.parse('2026-03-05T09:00'), '09:00', '09:10', ['success'], undefined],
  ['once, and missed', 'at', Date.parse('2026-03-05T09:00'), '09:00', '12:00', ['missed'], null],
] as const)('%s', async (_, type, spec, first, now, expected, next) => {
  const day = (time: string) => new Date(time.includes('T') ? time : `2026-03-05T${time}`);
  await add(type, spec);
  expect(due()).toEqual([day(first)]);
  clock = day(now).getTime();
  scheduler.scan();
  await end();
  expect(statuses()).toEqual(expected);
  expect(due()).toEqual(next === undefined ? [] : [next && day(next)]);
  // The same moment after a restart must add nothing to the history.
  start();
  scheduler.scan();
  expect(statuses()).toEqual(expected);
});

// 20 minutes ahead, the clock shows 08:22 and the 08:20 run is done; set right, 08:20 isn't
// repeated and 08:40 comes next. An hour ahead, 08:30 is done for that day. With 3 or 20 hours,
// the times ahead don't count as done, so the job starts again from the next real one.
test.each([
  ['*/20 * * * *', 20 * HOUR, ['08:20', '08:40', '09:00']],
  ['*/20 * * * *', 20 * MINUTE, ['08:40', '09:00', '09:20']],
  ['0 * * * *', 3 * HOUR, ['09:00', '10:00', '11:00']],
  ['30 8 * * *', HOUR, []],
])('%s goes on at its times once a clock that was %i ms ahead is right again', async (spec, error, times) => {
  at('2026-03-05T08:02');
  await add('cron', spec);
  clock += error;
  scheduler.scan();
  await end();
  clock -= error;
  const ran: string[] = [];
  // The end at 20:00 is for the last row, which never runs again.
  for (; ran.length < 3 && clock < Date.parse('2026-03-05T20:00'); clock += 30_000) {
    scheduler.scan();
    if (open.length > 0) ran.push(new Date(clock).toTimeString().slice(0, 5));
    await end();
  }
  expect(ran).toEqual(times);
});

test('two agents work at once, the earliest first, and none twice; a notice waits for nobody', async () => {
  const agent = { executor: 'agent_run', payload: { prompt: 'p' } };
  for (const spec of [30, 10, 20]) await add('every', spec, agent);
  await add('every', 40);
  clock += HOUR;
  // All four are due, at 08:30, 08:10, 08:20 and 08:40. Two agents begin in order of their times,
  // and the second scan neither repeats them nor lets in the third.
  scheduler.scan();
  scheduler.scan();
  expect(open.map(({ job }) => job.spec)).toEqual(['10', '20', '40']);
  await end();
  scheduler.scan();
  expect(open.map(({ job }) => job.spec)).toEqual(['30']);
});

test('what the disk refuses is written later, and nothing is done twice', async () => {
  await add('every', 10);
  clock += HOUR;
  writesLeft = 0;
  scheduler.scan();
  await end();
  // The finished run can't be recorded yet. The job must stay idle until it is, or it would be
  // done a second time.
  scheduler.scan();
  expect([open.length, statuses()]).toEqual([0, []]);
  writesLeft = Number.POSITIVE_INFINITY;
  // This scan writes what was held back, and the next time counts from now.
  scheduler.scan();
  expect([open.length, statuses(), due()]).toEqual([0, ['success'], [new Date(clock + 10 * MINUTE)]]);
});

test('a run that fails after a sleep is done again, others wait for their next time', async () => {
  await add('every', 10);
  clock += 10 * MINUTE;
  scheduler.scan();
  // The hour passes in mid-run without a scan, which is how a sleep looks to the scheduler. That
  // failure is stored as interrupted and the job is due again; the second one, without a gap,
  // counts as failed.
  clock += HOUR;
  await end(broken);
  expect(statuses()).toEqual(['interrupted']);
  scheduler.scan();
  await end(broken);
  expect(statuses()).toEqual(['failed', 'interrupted']);
  expect(scheduler.listRuns()[0]).toMatchObject({ result: '没有网络' });
  scheduler.scan();
  expect(open).toEqual([]);
});

test('a one-time job that is moved while it runs stays; a new name keeps the time of the next run', async () => {
  const once = await add('at', clock);
  const daily = await add('cron', '0 7 * * *');
  scheduler.scan();
  const later = new Date('2026-03-06T12:00');
  // Only the fields given are changed. The end of the run must not remove the job, as it would a
  // one-time job that hadn't been moved.
  await scheduler.upsertJob({ id: once, spec: String(later.getTime()) });
  await end();
  at('2026-03-06T07:00');
  const time = new Date(clock);
  // The job is due at this very minute and not yet scanned: renaming must keep that time, while
  // switching it off and on looks for the next one, a day later.
  await scheduler.upsertJob({ id: daily, name: '早安' });
  expect(due()).toEqual([later, time]);
  await scheduler.upsertJob({ id: daily, enabled: false });
  await scheduler.upsertJob({ id: daily, enabled: true });
  expect(due()).toEqual([later, new Date('2026-03-07T07:00')]);
});

test('a one-time job that fails stays in the list, and is told; its time has passed for good, its name has not', async () => {
  const id = await add('at', clock);
  scheduler.scan();
  await end(broken);
  expect([ended.map(({ status }) => status), due()]).toEqual([['failed'], [null]]);
  clock += MINUTE;
  start();
  scheduler.scan();
  expect([open, due()]).toEqual([[], [null]]);
  // A new name is accepted although the time has passed; switching the job on again is refused
  // until it gets a time to come.
  expect(await scheduler.upsertJob({ id, name: '新名字' })).toMatchObject({ ok: true, job: { nextRunAt: null } });
  await scheduler.upsertJob({ id, enabled: false });
  const refused = { ok: false, error: expect.stringContaining('这个时间已经过去了：2026/3/5 08:00:00') };
  expect(await scheduler.upsertJob({ id, enabled: true })).toEqual(refused);
  expect(await scheduler.upsertJob({ id, spec: String(clock + HOUR), enabled: true })).toMatchObject({ ok: true });
  expect(due()).toEqual([new Date(clock + HOUR)]);
});

test('a one-time job that was missed is told', async () => {
  await add('at', clock + HOUR);
  clock += 4 * HOUR;
  // Three hours late is too late to make up for. The report comes within the scan, with no run to
  // end.
  scheduler.scan();
  expect(ended).toMatchObject([{ status: 'missed', executor: 'notify' }]);
});

// Each row spoils one valid job. 1772668800 is a time in seconds, which read as ms falls in
// January 1970; the hour in that message holds for a zone eight hours ahead of UTC. "0 9 29 2 mon"
// needs a 29 February that is a Monday, and that of 2028 is a Tuesday. With both name and type
// empty, the name is reported first.
test.each([
  [{ type: 'every', spec: '43201' }, 'every 任务的间隔不能超过 30 天'],
  [{ type: 'every', spec: '1.5' }, 'every 任务的间隔分钟数必须是正整数'],
  [{ type: 'at', spec: '明天' }, 'at 任务的时间戳无效（应为毫秒数字）'],
  [{ type: 'at', spec: '1772668800' }, '这个时间已经过去了：1970/1/21 20:24:28，现在是 2026/3/5 08:00:00'],
  [{ type: 'at', spec: '1772668800000000' }, 'at 任务的时间戳无效（应为毫秒数字）'],
  [{ type: 'cron', spec: '0 9 30 2 *' }, 'cron 表达式非法：没有这样的日期：0 9 30 2 *'],
  [{ type: 'cron', spec: '0 9 29 2 mon' }, 'cron 表达式非法：四年之内都不会到：0 9 29 2 mon'],
  [
    { executor: 'agent_run', payload: { prompt: 'p', workspace: '~/没有这里' } },
    expect.stringMatching(/^找不到要工作的文件夹：.+没有这里$/),
  ],
  [{ payload: { title: ' ' } }, 'notify 执行器需要 payload.title'],
  [{ name: '', type: '' }, 'name 不能为空'],
  [{ id: 'cj_none' }, '任务不存在'],
])('%o is refused', async (more, error) => {
  const job = { name: 'n', type: 'every', spec: '5', executor: 'notify', payload: { title: 't' }, ...more };
  expect(await scheduler.upsertJob(job as CronJobInput)).toEqual({ ok: false, error });
  expect(scheduler.listJobs()).toEqual([]);
});

test('the nightly hook is called in its minute, and made up for after a short sleep', () => {
  const calls: string[] = [];
  const scanAt = (time: string) => {
    at(`2026-03-06T${time}`);
    scheduler.scan();
  };
  scanAt('03:00');
  scheduler.registerHook('0 4 * * *', () => calls.push(new Date(clock).toLocaleTimeString('sv')));
  for (const time of ['03:59:50', '04:00:20', '04:00:50', '04:01:20', '04:01:50']) scanAt(time);
  // The scan at 04:01:20 still calls it, because it looks back to the minute of the scan before,
  // 04:00. The one at 04:01:50 looks back to 04:01 only.
  expect(calls).toEqual(['04:00:20', '04:00:50', '04:01:20']);
  at('2026-03-07T05:30');
  scheduler.scan();
  expect(calls.at(-1)).toBe('05:30:00');
});

test('what has run since a backup is neither done again nor told as missed when that is restored', async () => {
  at('2026-03-05T08:00');
  start();
  await add('cron', '0 9 * * *');
  await add('at', new Date('2026-03-05T09:00').getTime());
  // Updates replace the stored value and never alter it, so this reference keeps the jobs as they
  // were before the run.
  const backup = disk.cronJobs;
  at('2026-03-05T09:00');
  scheduler.scan();
  await end();
  // At 09:30 the restored 09:00 would still be made up for, at 12:00 it would be told as missed.
  // Only the jobs are restored; the recorded runs remain and show that both were done.
  for (const time of ['2026-03-05T09:30', '2026-03-05T12:00']) {
    disk.cronJobs = backup;
    at(time);
    scheduler.scan();
    await end();
    expect(ended.map(({ jobName }) => jobName)).toEqual(['cron', 'at']);
    expect(disk.cronJobs).toMatchObject([{ name: 'cron', nextRunAt: new Date('2026-03-06T09:00').getTime() }]);
  }
});

test('a job with the first text of the evening review gets the new one; what its user wrote stays', async () => {
  // The second prompt only begins with the old text, so it counts as the user's own.
  for (const prompt of [FIRST_REVIEW, `${FIRST_REVIEW}别提英语。`])
    await add('cron', '0 21 * * *', { executor: 'agent_run', payload: { prompt } });
  // The text is exchanged when the application starts, hence a restart on the same disk.
  start();
  const prompts = scheduler.listJobs().map(({ payload }) => 'prompt' in payload && payload.prompt);
  expect(prompts).toEqual([DAILY_REVIEW, `${FIRST_REVIEW}别提英语。`]);
});

test('a daily job that was missed for days is told once', async () => {
  await add('cron', '0 9 * * *');
  at('2026-03-08T12:00');
  // Four times, from 5 to 8 March, have gone by. The first scan reports them as one, and the
  // second must find nothing left to tell.
  for (let time = 0; time < 2; time++) {
    scheduler.scan();
    await end();
  }
  expect(ended.map(({ status }) => status)).toEqual(['missed']);
});
