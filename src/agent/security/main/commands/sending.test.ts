/*
 * Runs whole command lines through `judgeCommand` and compares the hosts in `sendsTo` with the
 * expected ones, so reading the line and choosing the receivers are tested together. Downloads,
 * requests to the own computer and pushes are expected to give an empty list.
 */
import { expect, test } from 'vitest';
import { judgeCommand } from './judge-command';

/**
 * `env` is empty, so `$URL` has no value and the row that uses it expects "?".
 */
const sendsTo = (command: string): string[] => {
  const places = { folder: '/', workDir: '/nowhere', appDataDir: null, resourcesDir: null, homeDir: '/nowhere' };
  return judgeCommand({ ...places, command, platform: 'linux', env: {}, rules: null, timeoutMs: 60_000 }).sendsTo;
};

/** The lines are for `sh`. */
test.runIf(process.platform !== 'win32').each([
  [`curl -d '{"url":"https://b.example"}' https://a.example/x`, ['a.example']],
  ['curl -sX PUT -T a.txt -o out.json a.example:8080/x', ['a.example']],
  ['curl --json @a.json --url https://a.example', ['a.example']],
  ['cd src && sh -c "curl -F f=@a.txt https://A.example"', ['a.example']],
  ['curl -d @a.txt "$URL"', ['?']],
  ['wget --post-file=a.txt https://a.example', ['a.example']],
  ['http POST a.example name=x', ['a.example']],
  ['tar cz src | ssh me@a.example "cat > a.tgz"', ['a.example']],
  ['curl -H "X: 1" -o a.zip https://a.example/a.zip', []],
  ['curl -G -d q=x https://a.example', []],
  ['curl -d x=1 http://localhost:3000 && curl -X DELETE 127.0.0.1:80/x', []],
  ['ssh a.example uptime; wget -T 5 https://a.example', []],
  ['git push; npm publish', []],
])('%s sends to %j', (command, hosts) => expect(sendsTo(command)).toEqual(hosts));
