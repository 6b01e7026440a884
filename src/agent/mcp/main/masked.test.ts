import { expect, test } from 'vitest';
import { maskArgs, maskHeaders } from './masked';

test.each([
  [['-y', 'a-server', '--port=80', 'C:\\notes', 'https://a.example/x']],
  [['--key=SECRET'], ['--key=***']],
  [
    ['--key', 'SECRET'],
    ['--key', '***'],
  ],
  [['--appKey=SECRET'], ['--appKey=***']],
  [['API_TOKEN=SECRET'], ['API_TOKEN=***']],
  [
    ['--header', 'X-Key: SECRET'],
    ['--header', 'X-Key: ***'],
  ],
  [['https://a.example/mcp?key=SECRET'], ['https://a.example/mcp?key=***']],
  [['postgresql://me:SECRET@db/x'], ['postgresql://***@db/x']],
])('the arguments %j show no secret', (args, shown = args) => {
  expect(maskArgs(args)).toEqual(shown);
});

test('headers show the beginning of the usual keys, and nothing of others that are secret', () => {
  const headers = { Authorization: 'Bearer SECRET', 'X-Key': 'SECRET', AppKey: 'SECRET', Accept: 'text/html' };
  expect(maskHeaders(headers)).toEqual({
    Authorization: 'Bearer S***',
    'X-Key': '***',
    AppKey: '***',
    Accept: 'text/html',
  });
});
