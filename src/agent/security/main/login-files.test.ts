import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { secretIn } from '../shared/secret-files';
import { keepsLogin } from './login-files';

const root = mkdtempSync(join(tmpdir(), 'lorwen-logins-'));

test.each([
  ['.config/google-chrome/Profile 1/Cookies', 'x', 'asks'],
  ['rails/config/master.key', '0123456789abcdef', 'asks'],
  ['.ssh-old/id_rsa.bak', '-----BEGIN OPENSSH PRIVATE KEY-----', 'asks'],
  ['.ssh-old/id_rsa.pub', 'ssh-rsa AAAA me@a.example', 'is read'],
  ['.nuget/NuGet/NuGet.Config', '<add key="ClearTextPassword" value="abc" />', 'asks'],
  ['a/NuGet.Config', '<add key="nuget.org" value="https://api.nuget.org/v3/index.json" />', 'is read'],
  ['.curlrc', 'user = "me:abc"', 'asks'],
  ['.bash_history', 'docker run -u 1000:1000 a\nls', 'is read'],
  ['.zshrc', 'export OPENAI_API_KEY=abc', 'asks'],
  ['.bashrc', 'export PATH="$HOME/bin:$PATH"\nexport SSH_AUTH_SOCK=~/agent.sock', 'is read'],
  ['prod.env', 'DB_PASS=abc', 'asks'],
  ['test.env', 'PORT=80\nDB_PASS=$PASS', 'is read'],
  ['example.env', 'DB_PASS=abc', 'is read'],
  ['.gitconfig', '[core]\naskpass = /usr/bin/ksshaskpass', 'is read'],
  ['.gitconfig', '[url "https://0123456789abcdef0123@github.com/"]', 'asks'],
  ['.netrc.bak', 'x', 'asks'],
  ['backups/2026-01-01/key.pem.0a1b2c-2', '-----BEGIN PRIVATE KEY-----', 'asks'],
  ['.env-prod', 'A=b', 'is refused'],
  ['.env~', 'A=b', 'is refused'],
  ['.env copy', 'A=b', 'is refused'],
  ['.env1', 'A=b', 'is refused'],
  ['.env 副本', 'A=b', 'is refused'],
  ['.docker/config - 副本 (2).json', '{}', 'asks'],
  ['.docker/config copy 2.json', '{}', 'asks'],
  ['.docker/config（副本）.json', '{}', 'asks'],
  ['.environment', 'A=b', 'is read'],
  ['decade.md', 'token=b', 'is read'],
  ['.env-example', 'A=b', 'is read'],
])('%s with %j %s', (name, text, outcome) => {
  const path = join(root, name);
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, text);
  const isRefused = secretIn(path)?.secrecy === 'refused';
  expect(isRefused ? 'is refused' : keepsLogin(path) ? 'asks' : 'is read').toBe(outcome);
});

test('a long name without an end is looked through at once', () => {
  const path = join(root, 'dev.env');
  writeFileSync(path, 'token'.repeat(200_000));
  expect(keepsLogin(path)).toBe(false);
});
