/** Normalised names; every name that begins with "mkfs." counts, too. */
export const PROGRAM_BLOCKLIST: ReadonlySet<string> = new Set(
  'format fdisk diskpart bcdedit rawwrite shred wipefs blkdiscard mkfs regedit reg'.split(' '),
);

export const WINDOWS_RESERVED: ReadonlySet<string> = new Set([
  'con',
  'prn',
  'aux',
  'nul',
  ...Array.from({ length: 9 }, (_, at) => [`com${at + 1}`, `lpt${at + 1}`]).flat(),
]);

const WIN_EXEC_EXTS = ['.exe', '.bat', '.cmd', '.com', '.ps1', '.msi'];

/** Words that start the program behind them, with their options that take the next word as value. */
export const WRAPPERS: ReadonlyMap<string, RegExp> = new Map([
  [
    'sudo',
    /^-[a-zA-Z]*[CDghpRrTtUu]$|^--(?:user|group|host|prompt|role|type|chdir|chroot|other-user|command-timeout)$/,
  ],
  ['doas', /^-[a-zA-Z]*[Cu]$/],
  ['env', /^-[a-zA-Z]*[Cu]$|^--(?:unset|chdir)$/],
  ['nohup', /^$/],
  ['nice', /^-n$|^--adjustment$/],
  ['time', /^-[a-zA-Z]*[fo]$|^--(?:format|output)$/],
]);

const MAX_WORDS = 4;

export const ASSIGNMENT = /^[a-z_]\w*=/i;

/** Words without quotes, one after the other. There is no escape character, and an open quote runs to the end. */
function* wordsOf(command: string): Generator<string> {
  for (const [part] of command.matchAll(/(?:"[^"]*(?:"|$)|'[^']*(?:'|$)|[^\s"'])+/g)) {
    const word = part.replace(/"([^"]*)(?:"|$)|'([^']*)(?:'|$)/g, '$1$2');
    if (word) yield word;
  }
}

/** The first program of a command line. null when its first four words, options of wrappers not counted, hold none. */
export function extractProgram(command: unknown): string | null {
  if (typeof command !== 'string') return null;
  let takesValue: RegExp | undefined;
  let isValue = false;
  let count = 0;
  for (const word of wordsOf(command)) {
    if (isValue || (takesValue && word.startsWith('-'))) {
      isValue = !isValue && takesValue!.test(word);
      continue;
    }
    if (++count > MAX_WORDS) return null;
    const wrapper = WRAPPERS.get(word.toLowerCase());
    if (!wrapper && !ASSIGNMENT.test(word)) return word;
    takesValue = wrapper ?? takesValue;
  }
  return null;
}

/** "C:\\Windows\\DiskPart.EXE" is "diskpart". */
export function normalizeProgramName(program: unknown): string {
  if (typeof program !== 'string') return '';
  const name = program.replaceAll('\\', '/').split('/').at(-1)!.toLowerCase();
  const extension = WIN_EXEC_EXTS.find((end) => name.endsWith(end) && name.length > end.length);
  return extension ? name.slice(0, -extension.length) : name;
}

export function isProgramBlocked(program: unknown): boolean {
  const name = normalizeProgramName(program);
  return WINDOWS_RESERVED.has(name) || PROGRAM_BLOCKLIST.has(name) || name.startsWith('mkfs.');
}

type HardSafety = { ok: true } | { ok: false; reason: string; program: string };

/** What no confirmation can lift. Only the first program of the line is judged. */
export function checkCommandHardSafety(command: unknown): HardSafety {
  const program = normalizeProgramName(extractProgram(command));
  if (!isProgramBlocked(program)) return { ok: true };
  const reason = WINDOWS_RESERVED.has(program)
    ? 'Windows 保留设备名不能作为命令'
    : '危险程序已在黑名单中（磁盘/系统级破坏工具）';
  return { ok: false, reason, program };
}
