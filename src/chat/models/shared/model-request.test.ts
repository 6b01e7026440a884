import { expect, test } from 'vitest';
import { modelRequest } from './model-request';

test.each([
  ['https://api.deepseek.com', { max_tokens: 5, temperature: 0.7 }],
  ['https://api.openai.com/v1/', { max_completion_tokens: 5 }],
])('%s gets the fields that it takes', (baseUrl, fields) => {
  const { url, body } = modelRequest({
    endpoint: { baseUrl, apiKey: 'k', model: 'm' },
    body: { max_tokens: 5, temperature: 0.7 },
  });
  expect(url).toMatch(/(com|v1)\/chat\/completions$/);
  expect(JSON.parse(body!)).toEqual({ model: 'm', ...fields });
});
