import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { registerModelCalls } from '../../../src/chat/models/main/register';
import { held, MODELS, startModelServer } from '../../../testing/servers/chat-model';
import { startApp } from '../../harness/app';
import { send } from '../../harness/chat-page';

const server = await startModelServer();

const open = (page: Page, name: string): Promise<unknown> =>
  page.evaluate((to) => window.Router?.navigateTo('settings', to), name);
const status = (page: Page, id: string, text: string): Promise<unknown> =>
  page.waitForSelector(`#${id}:has-text("${text}")`);

test('from an empty form to the first answer', async () => {
  const { page, go, stored, said } = await startApp();
  await go('ai');
  await page.click('text=去配置');

  await page.click('#ai-test');
  await status(page, 'ai-test-status', '请先填写完整配置');
  await page.selectOption('#ai-provider', 'ollama');
  await page.click('#ai-test');
  await page.waitForSelector('#ai-model:focus');
  await page.selectOption('#ai-provider', 'deepseek');
  expect(await page.inputValue('#ai-base-url')).toBe('https://api.deepseek.com');
  expect(await page.getAttribute('#ai-model', 'placeholder')).toBe('如 deepseek-flash');
  await page.fill('#ai-base-url', ` ${server.url}/v1/ `);
  expect(await page.inputValue('#ai-provider')).toBe('custom');
  expect(await page.getAttribute('#ai-model', 'placeholder')).toBe('');
  await page.fill('#ai-api-key', 'sk-wrong');
  await page.press('#ai-api-key', 'Tab');
  await page.waitForFunction(
    (count) => document.querySelectorAll('#ai-model-names option').length === count,
    MODELS.length,
  );
  await page.fill('#ai-model', 'lorwen-chat');

  await page.fill('#ai-base-url', 'http://127.0.0.1:9');
  await page.press('#ai-base-url', 'Enter');
  await status(page, 'ai-test-status', '连接失败：连不上这个地址');
  await page.fill('#ai-base-url', ` ${server.url}/v1/ `);

  server.answer({ status: 401, body: { error: { message: 'Authentication Fails' } } });
  await page.click('#ai-test');
  await status(page, 'ai-test-status', '连接失败：Authentication Fails');
  await page.waitForSelector('.settings-control:has(#ai-api-key) .hint:has-text("Key 不对")');
  await page.fill('#ai-api-key', 'sk-right');
  expect(await page.locator('.settings-control:has(#ai-api-key) .hint.error').count()).toBe(0);
  server.answer({ text: ['你好呀'] });
  await page.press('#ai-api-key', 'Tab');
  await page.click('#ai-test');
  await status(page, 'ai-test-status', '连接成功 ✓');
  // That was said of this key.
  await page.fill('#ai-api-key', 'sk-other');
  await page.waitForSelector('#ai-test-status:text-is("")', { state: 'attached' });
  const late = held({ text: ['你好呀'] });
  server.answer(late.answer);
  await page.click('#ai-test');
  await status(page, 'ai-test-status', '正在测试');
  await page.fill('#ai-api-key', 'sk-right');
  late.give();
  await status(page, 'ai-test-status', '再测一次');

  await page.click('.nav-item[data-module="ai"]');
  await send(page, '在吗');
  await page.waitForSelector('.ai-message:has-text("你好呀")');
  expect(server.requests.at(-1)?.headers.authorization).toBe('Bearer sk-right');
  expect(stored('aiConfig')).toMatchObject({ baseUrl: `${server.url}/v1/`, apiKey: 'sk-right', model: 'lorwen-chat' });
  expect(said()).not.toMatch(/sk-(wrong|right)/);
});

test('the cards keep what is stored, and change only what the user changes', async () => {
  const preset = { provider: 'deepseek', baseUrl: 'https://api.deepseek.com', model: 'deepseek-chat', needsKey: true };
  const aiModelPresets = [{ id: 'a', name: '常用', apiKey: 'k', createdAt: '' as const, isSeed: false, ...preset }];
  const aiConfig = { baseUrl: 'https://relay.test/v1', apiKey: 'sk-main', model: 'm', persona: 'custom' as const };
  const { page, stored } = await startApp({ data: { aiModelPresets, aiConfig } });
  const keeps = (key: string, value: unknown) => expect.poll(() => stored(key)).toEqual(value);

  await open(page, 'data');
  await page.uncheck('[name="ai-perm"][value="diary"]');
  const permissions = ['tasks', 'finance', 'study', 'stickynotes', 'weather', 'workspace'];
  await keeps('aiConfig', { ...aiConfig, permissions });
  expect(stored('aiModelPresets')).toEqual(aiModelPresets);

  // A look at another provider doesn't cost the relay's address.
  await open(page, 'models');
  await page.selectOption('#ai-provider', 'kimi_coding');
  await keeps(
    'aiConfig',
    expect.objectContaining({ baseUrl: 'https://api.kimi.com/coding/v1', model: 'kimi-for-coding' }),
  );
  await page.selectOption('#ai-provider', 'custom');
  await keeps('aiConfig', { ...aiConfig, permissions, thinkingDefault: false });

  await page.click('.model-preset >> text=设为主模型');
  expect(await page.inputValue('#ai-api-key')).toBe('k');
  expect(await page.inputValue('#ai-provider')).toBe('deepseek');
  await page.waitForSelector('.model-preset:has-text("当前主模型")');
  await page.click('.model-preset >> text=编辑');
  await page.fill('#ai-preset-model', 'deepseek-reasoner');
  await page.click('#ai-preset-save');
  await page.waitForSelector('text=/已保存修改/');
  await page.selectOption('#ai-preset-provider', 'ollama');
  await page.fill('#ai-preset-model', 'qwen3');
  await page.click('#ai-preset-save');
  await keeps('aiModelPresets', [
    { ...aiModelPresets[0], name: 'DeepSeek · deepseek-reasoner', model: 'deepseek-reasoner' },
    expect.objectContaining({ name: 'Ollama（本地） · qwen3', apiKey: '', needsKey: false }),
  ]);
  await page.dblclick('.model-preset >> nth=0 >> text=删除');
  await page.click('#confirm-ok');
  await expect.poll(() => stored('aiModelPresets')).toHaveLength(1);
});

test('a proxy is stored once it is accepted, and tests say what came back', async () => {
  const proxyConfig = { mode: 'direct' as const, http: '', https: '' };
  const answers: Record<string, object> = {
    'api.kimi.com': { usage: { limit: 100, remaining: '60' } },
    'google.serper.dev': { organic: [] },
  };
  const services = async (address: unknown) => {
    const answer = answers[new URL(String(address)).host];
    return Response.json(answer ?? {}, { status: answer ? 200 : 401 });
  };
  const { page, stored, said } = await startApp({
    data: { proxyConfig },
    outside: (context) => registerModelCalls(context, services),
  });
  await open(page, 'models');
  await page.click('text=手动代理');
  await status(page, 'proxy-status', '请填写至少一项代理地址');
  await page.fill('#proxy-http', '127.0.0.1：99999');
  await page.click('#settings-network-proxy h2');
  await status(page, 'proxy-status', 'HTTP 代理地址无效');
  expect(await page.inputValue('#proxy-http')).toBe('127.0.0.1:99999');
  expect(stored('proxyConfig')).toEqual(proxyConfig);

  // A refused address stays where it can be put right, and goes nowhere with another mode.
  await page.click('text=系统代理');
  await expect.poll(() => stored('proxyConfig')).toEqual({ ...proxyConfig, mode: 'system' });
  await page.click('text=手动代理');
  await status(page, 'proxy-status', 'HTTP 代理地址无效');
  await page.fill('#proxy-http', 'http：//me:hidden@127.0.0.1：7890');
  await status(page, 'proxy-status', '手动代理');
  const http = 'http://me:hidden@127.0.0.1:7890';
  await expect.poll(() => stored('proxyConfig')).toEqual({ mode: 'manual', http, https: http });

  await page.selectOption('#ai-provider', 'kimi_coding');
  await page.fill('#ai-api-key', 'k');
  await page.click('#ai-quota');
  await status(page, 'ai-test-status', '周窗口已用 40%');

  await open(page, 'extensions');
  await page.fill('#search-api-key', 'the key of another company');
  await page.click('#search-test');
  await status(page, 'search-test-status', '测试失败：HTTP 401，Key 不对');
  await page.selectOption('#search-provider', 'serper');
  await page.click('#search-test');
  await status(page, 'search-test-status', '请先填写 Serper API Key');
  await page.fill('#search-api-key', 'k');
  await page.click('#search-test');
  await status(page, 'search-test-status', '请求成功但未解析到结果');
  await expect.poll(() => stored('searchConfig')).toEqual({ provider: 'serper', apiKey: 'k' });
  expect(said()).not.toMatch(/hidden|another company/);
});

test('a key goes to no other service than its own, and is there again with it, also after a restart', async () => {
  const aiConfig = { baseUrl: 'https://relay.test/v1', apiKey: 'sk-relay', model: 'relay-model' };
  const searchConfig = { provider: 'tavily' as const, apiKey: 'tvly-mine' };
  const weather = {
    weatherSource: 'qweather' as const,
    qweatherApiHost: 'a1.re.qweatherapi.com',
    qweatherApiKey: 'qw-mine',
  };
  const first = await startApp({ data: { aiConfig, searchConfig, ...weather } });
  const { page, userData } = first;
  await open(page, 'models');
  await page.selectOption('#ai-provider', 'deepseek');
  expect(await page.inputValue('#ai-api-key')).toBe('');
  await page.fill('#ai-api-key', 'sk-deepseek');
  await page.fill('#ai-model', 'deepseek-chat');

  // The address of the picture model is another company's, and its key is blank.
  const asked = server.requests.length;
  await page.fill('#ai-vision-base-url', `${server.url}/v1`);
  await page.fill('#ai-vision-model', 'eyes');
  await page.click('#ai-vision-test');
  await page.waitForFunction(() =>
    /成功|失败|填写/.test(document.getElementById('ai-vision-test-status')!.textContent),
  );
  for (const { headers } of server.requests.slice(asked)) expect(JSON.stringify(headers)).not.toContain('sk-');

  await open(page, 'extensions');
  await page.selectOption('#search-provider', 'serper');
  await expect.poll(() => first.stored('searchConfig')).toEqual({ provider: 'serper', apiKey: '' });
  await open(page, 'weather');
  await expect.poll(() => page.inputValue('#qweather-api-key')).toBe('qw-mine');
  await page.fill('#qweather-api-host', 'weather.other.example');
  await expect.poll(() => first.stored('qweatherApiKey')).toBe('');
  await first.quit();
  const sealed = readFileSync(join(userData, 'data/otherServices.json'), 'utf8');
  expect(sealed).not.toMatch(/sk-relay|tvly|qw-mine|relay\.test/);

  const again = await startApp({ userData });
  await open(again.page, 'models');
  expect(await again.page.inputValue('#ai-api-key')).toBe('sk-deepseek');
  await again.page.selectOption('#ai-provider', 'custom');
  await expect.poll(() => again.stored('aiConfig')).toMatchObject(aiConfig);
  // By hand, sign for sign.
  await again.page.click('#ai-base-url');
  await again.page.keyboard.press('Control+A');
  await again.page.keyboard.type('https://api.deepseek.com');
  expect(await again.page.inputValue('#ai-api-key')).toBe('sk-deepseek');
  await open(again.page, 'extensions');
  await again.page.selectOption('#search-provider', 'tavily');
  await expect.poll(() => again.stored('searchConfig')).toEqual(searchConfig);
  await open(again.page, 'weather');
  await again.page.fill('#qweather-api-host', 'b2.re.qweatherapi.com');
  await expect.poll(() => again.stored('qweatherApiKey')).toBe('qw-mine');
});
