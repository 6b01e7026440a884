import { expect, test } from 'vitest';
import { isLocalAddress } from './address';

test.each([
  ['localhost:11434 127.0.0.1 [::1]:1234 0.0.0.0:8000 192.168.1.5:11434 10.0.0.2 172.31.0.1 nas studio.local', true],
  ['api.deepseek.com 172.32.0.1 192.169.1.1 10.example.com [2001:db8::1] local.example', false],
])('%s: at home %s', (hosts, isAtHome) => {
  for (const host of hosts.split(' ')) expect([host, isLocalAddress(`http://${host}/v1`)]).toEqual([host, isAtHome]);
});
