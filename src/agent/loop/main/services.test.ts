/*
 * Checks every provider preset but 'custom', with thinking on and off, along three ways to a
 * model: streamed chat, the utility call and a whole agent run. The requests keep the path of the
 * provider's address but go to one local server, which answers through `service(id, …)`. Each way
 * must end in the expected answer, or in the words that FOR_USER lists for that provider.
 */
import { afterAll, expect, test, vi } from 'vitest';
import { agentRun, apiConfigOf } from '../../../../testing/agent-run';
import { startModelServer } from '../../../../testing/servers/chat-model';
import { SERVICES, service } from '../../../../testing/servers/services';
import { callUtilityModel } from '../../../chat/models/main/utility-model';
import { callAPIStream } from '../../../chat/models/page/model-client';
import { failureReason } from '../../../chat/models/shared/failure-reason';
import { resolveThinking } from '../../../chat/models/shared/presets';
import { getProvider, PROVIDERS } from '../../../chat/models/shared/providers';

const server = await startModelServer();
afterAll(() => server.close());

/** Every provider's own address leads to the server. */
const { toServer } = vi.hoisted(() => {
  // Taken before the mocks are in place. `place.url` is read at each call, because the server's
  // address becomes known only after this hoisted block has run.
  const real = fetch;
  const place = { url: '' };
  // Only the path survives: a call to `<provider>/v1/x` goes to `<server>/v1/x`, and a query would
  // be dropped.
  const toServer: typeof fetch = (address, init) => real(place.url + new URL(String(address)).pathname, init);
  return { toServer: Object.assign(toServer, { place }) };
});
toServer.place.url = server.url;
vi.mock('../../../shell/settings/main/proxy', () => ({ proxiedFetch: () => toServer }));
vi.mock('../../../chat/models/page/model-fetch', () => ({ modelFetch: toServer }));

const FOR_USER: Record<string, RegExp> = { kimi_coding: /月之暗面 Kimi/ };
const cases = PROVIDERS.filter(({ id }) => id !== 'custom').flatMap(({ id, baseUrl, models }) =>
  [true, false].map((thinks) => [id, thinks, baseUrl, models[0]] as const),
);

test.each(cases)(
  'with %s, thinking %s, chat, background work and tasks get answers, or the user reads what to do',
  async (id, thinks, baseUrl, preset) => {
    const endpoint = { baseUrl, apiKey: 'key', model: preset ?? SERVICES[id]!.model };
    const way = FOR_USER[id];

    server.answer(service(id, () => ({ text: ['早上', '好'] })));
    // A rejection is turned into the user's words, so one expectation can judge both outcomes.
    const chat = callAPIStream(endpoint, [{ role: 'user', content: '早' }], '你是学姐', () => {}).catch(failureReason);
    expect(await chat).toMatch(way ?? /^早上好$/);
    const note = await callUtilityModel(endpoint, [{ role: 'user', content: '总结' }], { fetch: toServer });
    expect(note.text || note.error).toMatch(way ?? /^早上好$/);

    server.answer(
      service(id, ({ messages }) => {
        // The history sent along is the counter: requests with 0, 1 and 2 tool results get another
        // call, the one with 3 gets the text. Hence three runs of file_read below.
        const done = messages.filter(({ role }) => role === 'tool').length;
        return done < 3 ? { calls: [{ name: 'file_read', args: { done } }] } : { text: ['看好了'] };
      }),
    );
    const active = { ...endpoint, source: 'preset', presetName: '', provider: id } as const;
    const { supported, provider } = resolveThinking(active, { thinkingDefault: thinks }, null);
    const thinking = { thinkingEnabled: supported, thinkingProvider: provider };
    const file_read = vi.fn(() => '好');
    const { runtime, all } = agentRun(server, {
      tools: { file_read },
      apiConfig: { ...apiConfigOf(server), ...endpoint, ...thinking },
    });
    const { success, result, error } = await runtime.run('看三次');
    expect(success ? result : error).toMatch(way ?? /^看好了$/);
    expect(file_read).toHaveBeenCalledTimes(way ? 0 : 3);
    if (getProvider(id)!.thinking) expect(all('thinking').length > 0).toBe(thinks);
  },
);
