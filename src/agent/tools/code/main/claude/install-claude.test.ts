/*
 * Tests the installer's decisions, the search for the program, and both together with real
 * processes. The first part feeds the installer a state file, a fixed clock and a pretended npm,
 * then compares the statuses sent and the state left on disk. The search is tried with an invented
 * machine and with texts of batch files. The last test puts small shell scripts first in PATH and
 * counts in their log how often the program was really asked.
 */
import { mkdtempSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { Listeners } from '../../../../../base/data/shared/listeners';
import type { CcState } from '../../../../../shell/bridge/shared/types';
import type { MainContext } from '../../../../../shell/start/main/context';
import { behindShim, cliCandidates, detectClaudeCliAvailable, findClaudeCli, type Machine } from './find-claude';
import { ClaudeInstaller, INSTALL_COMMAND } from './install-claude';
import { installCodingCli } from './register';

const HOUR = 3_600_000;
/**
 * Far enough from 0 that an attempt 25 hours ago still lies at hour 75; a `lastAttempt` of 0 would
 * mean that none was made.
 */
const NOW = 100 * HOUR;

/**
 * Sets up an installer in a folder of its own. `npm` is an exit code, 'late' for a run that timed
 * out, or 'gone' for a program that can't be started.
 */
function installer(
  state: unknown,
  { isThere = false, node = 0, npm = 1 as number | 'late' | 'gone', isWanted = true } = {},
) {
  const userData = mkdtempSync(join(tmpdir(), 'lorwen-cc-'));
  const file = join(userData, 'ccAutoInstall.json');
  writeFileSync(file, JSON.stringify(state));
  const told: string[] = [];
  // Turns true when the pretended npm ends with 0, so `detect` answers differently before and
  // after an installation.
  let isInstalled = isThere;
  const installer = new ClaudeInstaller({
    userData,
    now: () => NOW,
    send: ({ status }) => told.push(status),
    detect: async () => isInstalled,
    isWanted: () => isWanted,
    // The 600 characters of stderr are more than the installer keeps, which lets a case check the
    // cut to 500.
    run: async (program) => {
      if (program === 'npm' && npm === 'gone') throw new Error('ENOENT');
      const code = program === 'node' ? node : npm === 'late' ? null : Number(npm);
      isInstalled ||= program === 'npm' && code === 0;
      return {
        code,
        signal: null,
        timedOut: npm === 'late' && program === 'npm',
        out: '',
        err: 'x'.repeat(600),
        cut: false,
      };
    },
  });
  return { installer, told, read: (): CcState => JSON.parse(readFileSync(file, 'utf8')) };
}
const failed = (hoursAgo: number) => ({
  status: 'failed',
  lastAttempt: NOW - hoursAgo * HOUR,
  attempts: 1,
  lastError: 'old',
});
/**
 * An hour ago is well within the day's pause, yet this status has Node.js looked for again.
 */
const noNode: CcState = { status: 'no-node', lastAttempt: NOW - HOUR, attempts: 1 };

// Each row holds its name, the state on disk, the machine, the statuses expected in order and the
// fields expected on disk afterwards. Fields that a row doesn't name aren't compared.
test.each<[string, unknown, Parameters<typeof installer>[1], string[], Partial<CcState>]>([
  ['a first start', null, { npm: 0 }, ['installing', 'installed'], { status: 'installed', attempts: 1 }],
  [
    'one that the user has installed',
    failed(1),
    { isThere: true },
    ['installed'],
    { status: 'installed', attempts: 0 },
  ],
  ['an installed one', { status: 'installed' }, { isThere: true }, ['installed'], { status: 'installed' }],
  ['one that is gone', { status: 'installed', lastAttempt: NOW }, {}, ['installing', 'failed'], { status: 'failed' }],
  [
    'a failure of yesterday',
    failed(25),
    { npm: 1 },
    ['installing', 'failed'],
    { attempts: 2, lastError: 'x'.repeat(500) },
  ],
  ['one of today', failed(23), {}, [], failed(23) as CcState],
  ['no Node.js', null, { node: 1 }, ['no-node'], { status: 'no-node', attempts: 1 }],
  ['no Node.js an hour later', noNode, { node: 1 }, [], noNode],
  ['Node.js that was installed since', noNode, { npm: 0 }, ['installing', 'installed'], { attempts: 2 }],
  ['no npm', null, { npm: 'gone' }, ['installing', 'failed'], { lastError: 'ENOENT' }],
  ['a user who has not switched it on', failed(25), { isWanted: false }, [], failed(25) as CcState],
  [
    'one that the user has removed and not switched on',
    { status: 'installed' },
    { isWanted: false },
    [],
    { status: 'installed' },
  ],
  ['no end', failed(25), { npm: 'late' }, ['installing', 'failed'], { lastError: 'old' }],
])('%s', async (_, state, machine, events, after) => {
  const { installer: target, told, read } = installer(state, machine);
  // Two calls at once have to share one check; a second one of its own would show up as repeated
  // statuses.
  await Promise.all([target.ensure(), target.ensure()]);
  expect(told).toEqual(events);
  expect(read()).toMatchObject(after);
});

test('an installation that is gone counts as none', async () => {
  const { installer: target, read } = installer({ status: 'installed', lastAttempt: 5, attempts: 2 });
  expect(await target.status()).toEqual({ status: 'pending', lastAttempt: 0, attempts: 0 });
  // Asking for the status leaves the file alone: the page sees no attempts, the disk still has 2.
  expect(read().attempts).toBe(2);
});

const mac: Machine = {
  platform: 'darwin',
  env: {},
  home: '/h',
  exists: () => false,
  // The odd name 'x' has to drop out, and the versions have to come newest first.
  list: () => ['v18.17.0', 'v20.1.0', 'v20.10.0', 'x'],
};

test('the program is found where its installers put it', async () => {
  expect(cliCandidates(mac).slice(-4)).toEqual([
    '/usr/bin/claude',
    ...['v20.10.0', 'v20.1.0', 'v18.17.0'].map((version) => `/h/.nvm/versions/node/${version}/bin/claude`),
  ]);
  // Where no place answers `--version`, the first one found is given back.
  expect(await findClaudeCli({ ...mac, exists: (path) => path.includes('.volta') })).toMatchObject({
    path: '/h/.volta/bin/claude',
  });
  // With no file in the usual places, the bare name is left.
  expect(await findClaudeCli(mac)).toEqual({ path: 'claude', args: [] });
  const behind = (text: string) => behindShim('C:\\npm\\claude.cmd', () => text);
  // A script behind the batch file is started with node; a program, as in the next case, is
  // started directly.
  expect(behind('"%_prog%"  "%dp0%\\node_modules\\x\\cli.js" %*')).toEqual({
    path: 'node',
    args: ['C:\\npm\\node_modules\\x\\cli.js'],
  });
  expect(behind('"%~dp0\\x\\claude.exe"   %*')).toEqual({ path: 'C:\\npm\\x\\claude.exe', args: [] });
  // A text without a recognisable start line gives back the batch file itself.
  expect(behind('echo')).toEqual({ path: 'C:\\npm\\claude.cmd', args: [] });
});

afterEach(() => vi.unstubAllEnvs());

test.skipIf(process.platform === 'win32')(
  'the search is remembered for ten minutes and renewed by an installation',
  async () => {
    const userData = mkdtempSync(join(tmpdir(), 'lorwen-cc-'));
    const asked = join(userData, 'asked');
    // Writes a program that logs its name and arguments, then does what `more` says.
    const place = (name: string, more = ''): void =>
      writeFileSync(join(userData, name), `#!/bin/sh\necho ${name} $* >> '${asked}'\n${more}\n`, { mode: 0o755 });
    for (const name of ['claude', 'node']) place(name);
    // Standing first, the folder wins over programs of the same name; the rest of PATH stays, as
    // the scripts need `cp`.
    vi.stubEnv('PATH', `${userData}${delimiter}${process.env.PATH}`);
    const searches = () =>
      readFileSync(asked, 'utf8')
        .split('\n')
        .filter((line) => line === 'claude --version').length;
    const clock = vi.spyOn(performance, 'now');
    // Pairs of the time and the searches made by then. At 599,999 the first answer still holds; at
    // 600,001 it is older than 600,000 and is renewed; 700,000 is only 99,999 after that.
    for (const [now, count] of [
      [0, 1],
      [599_999, 1],
      [600_001, 2],
      [700_000, 2],
    ] as const) {
      clock.mockReturnValue(now);
      expect(await detectClaudeCliAvailable()).toBe(true);
      expect(searches()).toBe(count);
    }

    const [updates, life, store] = [
      new Listeners<[{ values: { key: string }[] }]>(),
      { onQuit: [] as (() => void)[] },
      { isOn: false },
    ];
    const save = () => updates.emit({ values: [{ key: 'agentForceClaudeCode' }] });
    const broadcast = vi.fn();
    // The program disappears until the pretended npm copies it back. The copy still logs itself as
    // `claude`, since that name was written into the script.
    renameSync(join(userData, 'claude'), join(userData, 'package'));
    place('npm', `cp '${userData}/package' '${userData}/claude'`);
    installCodingCli({
      userData,
      life,
      now: () => new Date(),
      bridge: { broadcast },
      log: console,
      store: { updates, read: () => store.isOn },
    } as unknown as MainContext);
    // Saved while the switch is still off, then again with it on.
    save();
    store.isOn = true;
    save();
    // Saving doesn't wait for the installation, so the last broadcast is polled.
    await expect.poll(() => broadcast.mock.lastCall?.[1]).toMatchObject({ status: 'installed' });
    expect(await detectClaudeCliAvailable()).toBe(true);
    // A search while the program was gone could log nothing, so this is the one search since its
    // return.
    expect(searches()).toBe(3);
    expect(readFileSync(asked, 'utf8')).toContain(INSTALL_COMMAND);

    // A file of that name is no program yet.
    writeFileSync(join(userData, 'claude'), '#!/bin/sh\nexit 126', { mode: 0o755 });
    // The clock still stands at 700,000, so without `true` the remembered answer would come back.
    expect(await detectClaudeCliAvailable(true)).toBe(false);
    for (const stop of life.onQuit) stop();
    clock.mockRestore();
  },
);
