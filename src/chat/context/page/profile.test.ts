/*
 * Runs the daily profile update against a local model server and checks what lands in the store,
 * what was asked of the model and what was logged. Each test starts with one diary entry, no tasks
 * and no profile, then calls the update at a chosen moment in March 2026. Tests that need
 * something to happen during a run hold the answer back, wait until the request has arrived,
 * change the store or postpone, and only then let the run end.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { held, type ModelServer, startModelServer } from '../../../../testing/servers/chat-model';
import { Store } from '../../../shell/store/page/store';
import type { AiConfig } from '../../../shell/store/shared/records';
import { maybeUpdateDailyUserProfile, postponeProfile } from './profile';

// The plain fetch takes the place of the app's own way out, so the requests reach the local
// server.
vi.mock('../../models/page/model-fetch', () => ({ modelFetch: fetch }));

let server: ModelServer;
/**
 * 18 characters four times make 72, above the minimum of 40; a single sentence would be refused as
 * too short.
 */
const PROFILE = '一个做事认真、心里装着很多想法的人。'.repeat(4);

beforeAll(async () => {
  server = await startModelServer();
  // Only the date is faked. The timers stay real, as polling and the server's answers depend on
  // them.
  vi.useFakeTimers({ toFake: ['Date'] });
});
beforeEach(() => {
  server.requests.length = 0;
  // Without meta there is no profile version, which makes a profile due whatever the hour.
  for (const key of ['aiUserProfile', 'aiUserProfileMeta'] as const) void Store.invalidate(key);
  void Store.save('diaries', [{ id: 'diary_1', date: '2026-03-06', content: '雨天去看了海', timestamp: 1 }]);
  void Store.save('tasks', []);
});
afterAll(async () => {
  vi.useRealTimers();
  await server.close();
});

function refreshAt(time: string, change: Partial<AiConfig> = {}): Promise<boolean> {
  vi.setSystemTime(new Date(`2026-03-${time}:00`));
  return maybeUpdateDailyUserProfile({ baseUrl: server.url, apiKey: 'k', model: 'm', ...change });
}

test('once a day the profile is written anew from what the AI may read', async () => {
  server.answer({ text: ['<think>先想想</think>```markdown\n', PROFILE, '\n```'] });
  void Store.save('userName', '小林');
  // Only tasks may be read here, so the diary stays out and the request ends with the user's name.
  expect(await refreshAt('07T09:00', { permissions: ['tasks'] })).toBe(true);
  expect(Store.load('aiUserProfile')).toBe(PROFILE);
  expect(Store.load('aiUserProfileMeta')).toMatchObject({ lastUpdatedDate: '2026-03-07', source: 'daily_records' });
  expect(await refreshAt('07T23:00')).toBe(false);
  // Seventy minutes after the refusal, but the local date has changed, and that alone makes it due
  // again.
  expect(await refreshAt('08T00:10')).toBe(true);

  const [first, second] = server.requests.map(({ body }) => String(body.messages[0]?.content));
  expect(first).toMatch(/【用户资料】\n称呼：小林$/);
  expect(second).toContain('【日记】\n前天 3月6日 周五日记：雨天去看了海');
  expect(second).toContain(`【已有画像】\n${PROFILE}`);
});

test('an answer that repeats the records is dropped without a trace of them in the log, and tried again after six hours', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  server.answer({ text: [`根据【日记】，${'雨天去看了海。'.repeat(10)}`] }, { text: ['太短'] });
  expect(await refreshAt('07T09:00')).toBe(false);
  expect(await refreshAt('07T14:59')).toBe(false);
  expect(server.requests).toHaveLength(1);
  // Exactly six hours after the attempt at 09:00 is enough; at 14:59 a minute was missing.
  expect(await refreshAt('07T15:00')).toBe(false);
  expect(server.requests).toHaveLength(2);
  expect(Store.load('aiUserProfile')).toBeUndefined();
  expect(warn).toHaveBeenCalledTimes(2);
  // The character occurs in both the diary and the refused answer, so it would show up if the
  // warning quoted either.
  expect(JSON.stringify(warn.mock.calls)).not.toContain('海');
  warn.mockRestore();
});

test('a failed call costs nothing but the attempt', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  server.answer({ status: 401 });
  expect(await refreshAt('07T09:00')).toBe(false);
  expect(server.requests).toHaveLength(1);
  warn.mockRestore();
});

test('a message of the user goes first: the profile is written behind the next reply', async () => {
  server.answer({ silent: true });
  const first = refreshAt('07T09:00');
  await expect.poll(() => server.requests).toHaveLength(1);
  // Postponing puts back the meta from before the attempt. If the attempt stayed noted, the call
  // at 09:01 would fall into the six-hour pause.
  postponeProfile();
  expect(await first).toBe(false);
  server.answer({ text: [PROFILE] });
  expect(await refreshAt('07T09:01')).toBe(true);
});

test('what the user has cleared doesn’t come back with a profile that was being written', async () => {
  const late = held({ text: [PROFILE] });
  server.answer(late.answer);
  const written = refreshAt('07T09:00');
  await expect.poll(() => server.requests).toHaveLength(1);
  void Store.save('aiUserProfile', '');
  // The changed meta is what tells the waiting run that its result is no longer wanted.
  void Store.save('aiUserProfileMeta', {});
  late.give();
  expect(await written).toBe(false);
  expect(Store.load('aiUserProfile')).toBe('');
});

test('what a phone brings meanwhile stays, whether the daily one is finished or not', async () => {
  for (const isFinished of [true, false]) {
    const late = held({ text: [PROFILE] });
    server.answer(late.answer);
    server.requests.length = 0;
    const written = refreshAt(isFinished ? '07T09:00' : '08T09:00');
    await expect.poll(() => server.requests).toHaveLength(1);
    const meta = { lastUpdatedDate: '2026-03-07', updatedAt: Date.now() };
    void Store.save({ aiUserProfile: '刚换了工作', aiUserProfileMeta: meta });
    // One round lets the answer arrive, the other aborts. The abort must not put the old meta back
    // over what the phone brought.
    if (isFinished) late.give();
    else postponeProfile();
    expect(await written).toBe(false);
    expect(Store.load('aiUserProfile')).toBe('刚换了工作');
    expect(Store.load('aiUserProfileMeta')).toEqual(meta);
    late.give();
  }
});

test('a profile that isn’t whole is none', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  // The text itself is long enough to pass, but the stream stops without a closing mark, so the
  // refusal has to come from the call and not from the length check.
  server.answer({ lines: [`data: ${JSON.stringify({ choices: [{ delta: { content: PROFILE } }] })}\n`] });
  expect(await refreshAt('07T09:00')).toBe(false);
  expect(Store.load('aiUserProfile')).toBeUndefined();
  warn.mockRestore();
});

test('one that came from an area that was switched off is written anew at once', async () => {
  server.answer({ text: [PROFILE] });
  expect(await refreshAt('07T09:00', { permissions: ['diary', 'tasks'] })).toBe(true);
  // Five minutes later on the same day, yet due: the stored profile may rest on the diary, which
  // is now off, so it isn't usable. It mustn't go along in the new request either.
  expect(await refreshAt('07T09:05', { permissions: ['tasks'] })).toBe(true);
  expect(String(server.requests[1]!.body.messages[0]?.content)).not.toContain(PROFILE);
});
