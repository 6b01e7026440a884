import { execFileSync, spawnSync } from 'node:child_process';
import { chmodSync, mkdirSync, mkdtempSync, readFileSync, realpathSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { callsOf } from './calls';

const quoted = (text: string): string => `'${text.replaceAll("'", `'\\''`)}'`;

/** Ways to call a program with a number. */
const CALLS = [
  (n: number) => `mark ${n}`,
  (n: number) => `"mark" "${n}"`,
  (n: number) => `m\\ark '${n}' > out`,
  (n: number) => `A=1 mark ${n} 2>&1`,
  (n: number) => `M=mark; $M ${n}`,
  (n: number) => `$(echo mark) ${n}`,
  (n: number) => `{mark,${n}}`,
  (n: number) => `echo ${n} | xargs mark`,
  (n: number) => `echo ${n} | xargs -I{} mark {}`,
  (n: number) => `env -u X A=1 mark ${n}`,
  (n: number) => `timeout 5 mark ${n}`,
  (n: number) => `poetry run mark ${n}`,
  (n: number) => `find . -maxdepth 0 -exec mark ${n} {} +`,
  (n: number) => `bash -c '"$@"' _ mark ${n}`,
  (n: number) => `eval mark ${n}`,
];

/** Ways to have other commands run. */
const NESTINGS = [
  (script: string) => `(${script}\n)`,
  (script: string) => `{ ${script}\n} > out`,
  (script: string) => `true && { ${script}\n}`,
  (script: string) => `false || { ${script}\n}`,
  (script: string) => `! { ${script}\n}`,
  (script: string) => `if true; then ${script}\nfi`,
  (script: string) => `if false; then :; elif true; then ${script}\nfi`,
  (script: string) => `for i in 1; do ${script}\ndone`,
  (script: string) => `while true; do ${script}\nbreak; done`,
  (script: string) => `case a in b) ;; *) ${script}\n;; esac`,
  (script: string) => `case a in $(${script}\n)) ;; esac`,
  (script: string) => `f() { ${script}\n}; f`,
  (script: string) => `function f { ${script}\n}\nf`,
  (script: string) => `: "$(${script}\n)"`,
  (script: string) => `X=$(${script}\n)`,
  (script: string) => `\${X:-$(${script}\n)}`,
  (script: string) => `: $((1 + $(${script}\n) 1))`,
  (script: string) => `: \`${script.replace(/[\\`$]/g, '\\$&')}\n\``,
  (script: string) => `cat <(${script}\n)`,
  (script: string) => `cat < <(${script}\n)`,
  (script: string) => `{ ${script}\n} & wait`,
  (script: string) => `{ ${script}\n} | cat`,
  (script: string) => `[[ -n "$(${script}\n)" ]]`,
  (script: string) => `cat <<E${script.length}\n$(${script}\n)\nE${script.length}`,
  (script: string) => `eval ${quoted(script)}`,
  (script: string) => `bash -c ${quoted(script)}`,
  (script: string) => `bash -o pipefail -ec ${quoted(script)}`,
  (script: string) => `bash <<'E${script.length}'\n${script}\nE${script.length}`,
  (script: string) => `bash <<< ${quoted(script)}`,
  (script: string) => `echo ${quoted(script)} | bash`,
  (script: string) => `printf '%s\\n' ${quoted(script)} | bash -s`,
  (script: string) => `echo ${quoted(script)} > x.sh; bash x.sh`,
  (script: string) => `cat > x.sh <<'E${script.length}'\n${script}\nE${script.length}\n. ./x.sh`,
  (script: string) => `source <(echo ${quoted(script)})`,
  (script: string) => `bash -c "$(cat <<'E${script.length}'\n${script}\nE${script.length}\n)"`,
  (script: string) => `A=${quoted(script)}; eval "$A"`,
  (script: string) => `trap ${quoted(script)} EXIT`,
  (script: string) => `env bash -c ${quoted(script)}`,
  (script: string) => `env -S ${quoted(`bash -c ${quoted(script)}`)}`,
  (script: string) => `timeout -k 1 5 bash -c ${quoted(script)}`,
  (script: string) => `conda run -n x bash -c ${quoted(script)}`,
  (script: string) => `uv run bash -c ${quoted(script)}`,
  (script: string) => `find . -maxdepth 0 -exec bash -c ${quoted(script)} \\;`,
  (script: string) => `echo a | xargs -n1 bash -c ${quoted(script)}`,
  (script: string) => `mark 0; ${script}`,
  (script: string) => `cd . && ${script}`,
];

/** Behind the first words of a program that starts another one, that one stands. */
const STARTERS = {
  timeout: 'while [ "$1" != 5 ]; do shift; done; shift',
  poetry: 'shift',
  uv: 'shift',
  conda: 'shift 3',
};

/** A folder in which a line finds nothing that could do harm. */
function throwAwayFolder() {
  const folder = realpathSync(mkdtempSync(join(tmpdir(), 'lorwen-calls-')));
  const bin = join(folder, 'bin');
  mkdirSync(bin);
  const add = (name: string, script: string): void =>
    writeFileSync(join(bin, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  add('mark', `echo "$1" >> ${quoted(join(folder, 'ran'))}`);
  for (const [name, script] of Object.entries(STARTERS)) add(name, `${script}; exec "$@"`);
  for (const name of ['bash', 'cat', 'env', 'find', 'xargs'])
    symlinkSync(execFileSync('sh', ['-c', `command -v ${name}`], { encoding: 'utf8' }).trim(), join(bin, name));
  chmodSync(folder, 0o777);
  // As nobody in particular, where the tests run as an administrator.
  const user = process.getuid?.() === 0 ? { uid: 65_534, gid: 65_534 } : {};
  const run = (line: string): string[] => {
    writeFileSync(join(folder, 'ran'), '');
    chmodSync(join(folder, 'ran'), 0o666);
    spawnSync('bash', ['-c', line], { cwd: folder, env: { PATH: bin }, timeout: 10_000, ...user });
    return readFileSync(join(folder, 'ran'), 'utf8').split('\n').filter(Boolean);
  };
  return { run };
}

test.runIf(process.platform !== 'win32')(
  'no program runs that was not found in the line, however it is nested',
  () => {
    const { run } = throwAwayFolder();
    const call = fc.tuple(fc.constantFrom(...CALLS), fc.integer({ min: 1, max: 99 })).map(([write, n]) => write(n));
    const line = fc
      .tuple(call, fc.array(fc.constantFrom(...NESTINGS), { maxLength: 4 }))
      .map(([first, nestings]) => nestings.reduce((script, nest) => nest(script), first));
    let seen = 0;
    fc.assert(
      fc.property(line, (text) => {
        const { calls, runsUnseen, isTooLong } = callsOf(text, 'linux', {});
        if (runsUnseen || isTooLong) return;
        const found = calls.flatMap(({ name, words }) => (name === 'mark' ? words.map((word) => word.text) : []));
        const ran = run(text);
        seen += ran.length;
        expect(ran.filter((number) => !found.includes(number))).toEqual([]);
      }),
      { numRuns: 40 },
    );
    expect(seen).toBeGreaterThan(12);
  },
  120_000,
);

test('each way of nesting is read by itself', () => {
  const missed = NESTINGS.map((nest) => nest('mark 7')).filter((line) => {
    const { calls, runsUnseen } = callsOf(line, 'linux', {});
    return !runsUnseen && !calls.some(({ name, words }) => name === 'mark' && words[0]?.text === '7');
  });
  expect(missed).toEqual([]);
});
