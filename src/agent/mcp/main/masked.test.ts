import { expect, test } from 'vitest';
import { maskArgs, maskHeaders } from './masked';

test.each([
  [['-y', 'a-server', '--port=80', 'C:\\notes', 'https://a.example/x']],
  [['--key=SECRET'], ['--key=***']],
  [
    ['--key', 'SECRET'],
    ['--key', '***'],
  ],
  [
    ['--pass', 'geheim', '--user', 'li', '-p', '8080', '--transport', 'stdio'],
    ['--pass', '***', '--user', 'li', '-p', '8080', '--transport', 'stdio'],
  ],
  [
    ['--db-pwd=geheim', '--sid', 'a1b2c3d4e5f6a1b2c3d4e5f6'],
    ['--db-pwd=***', '--sid', '***'],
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
