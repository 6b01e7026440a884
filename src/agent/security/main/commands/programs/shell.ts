/*
 * Tells for shell words, launchers, shells and languages what they run, so that a command inside
 * another one can be found and judged itself. A `runs` function gets the words behind the
 * program's name and gives back a list: words of a further command, a text to be read as commands,
 * a file with its words, code, or what comes in as input. An empty list means that nothing is run.
 * `table.ts` splits the names of a row at single blanks and throws while loading if one occurs
 * twice, so a name may stand in one row only, here or in the other lists.
 */
import { hasWord } from './fits';
import { type Row, type Rows, row } from './row';
import {
  behind,
  either,
  joined,
  language,
  onAction,
  optionText,
  type Runs,
  shell,
  somewhereBehind,
  task,
} from './runs';

/** Texts among its words are commands; without any, a program stands there. */
const textsOrProgram =
  (own = 0): Runs =>
  (words) => {
    // In `hyperfine 'rm a.txt'` the only word has a blank in it, so it is read as a command line;
    // in `caffeinate -i npm test` no word has one.
    const texts = words.filter(({ text }) => /\s/.test(text));
    // Each text stays a command of its own, as joining two would make the second look like
    // operands of the first. `own` counts the words that belong to the program itself, such as the
    // lock file in `flock /tmp/l git push`.
    return texts.length > 0 ? texts.map((text) => ({ text: [text] })) : somewhereBehind(own)(words);
  };

/**
 * `source x.sh a` gives the file `x.sh` with the word `a`.
 */
const script: Runs = ([file, ...words]) => {
  if (!file) return [];
  // A path like `/dev/stdin` names no script that could be looked up: in `curl x | . /dev/stdin`
  // the commands are what comes in. The pattern holds only at the start, so `dev/x.sh` stays a
  // file.
  return /^\/(?:dev|proc)\//.test(file.text) ? [{ input: 'text' }] : [{ file, words }];
};

/** `if exist a.txt del a.txt` */
const condition: Runs = (words) => {
  // Lower case is for comparing only, as `IF EXIST` means the same; what is handed on is cut from
  // the words as they were written.
  const texts = words.map(({ text }) => text.toLowerCase());
  // Both may stand in front of the condition, in either order. With no other word this is -1, and
  // nothing is run.
  const at = texts.findIndex((text) => text !== 'not' && text !== '/i');
  // How many words the condition takes: `exist a.txt` two, `a==b` one, `a equ b` or `a == b`
  // three.
  const length = /^(?:exist|defined|errorlevel)$/.test(texts[at] ?? '') ? 2 : texts[at]?.includes('==') ? 1 : 3;
  // With `not exist a.txt del a.txt`, `at` is 1 and the length 2; five words are more than 3, so
  // `del a.txt` is left. A condition with nothing behind it gives no command.
  return at >= 0 && words.length > at + length ? [{ words: words.slice(at + length) }] : [];
};

/** To Windows, `timeout /t 5` only waits. */
const waits =
  (valued: RegExp, own: number): Runs =>
  (words) =>
    words[0]?.text.startsWith('/') ? [] : behind(valued, own)(words);

/**
 * Options of `parallel` whose value is the next word: `-j 4` is meant here, while `-j4` already
 * carries its value and must not match.
 */
const PARALLEL = /^-[jNnI]$|^--jobs$/;
/**
 * Options of `ssh` that take the next word. If a letter were missing, as `p` for `-p 22 host ls`,
 * the value would pass for the host and the host for the start of the command. Case matters.
 */
const SSH = /^-[bcDEeFIiJLlmOopQRSWw]$/;
/** `command -v node` only tells where it is. */
const onlyTells = hasWord(/^-[vV]$/);

/**
 * Shared by two rows that spread it and add their own `red`. The program behind `run` is searched
 * for, as options may come first: `conda run -n x rm a.txt`. The lookahead in `fetches` keeps
 * longer words like `installer` out.
 */
const ENVIRONMENT: Row = {
  opens: 'along',
  runs: onAction([/^run$/, somewhereBehind()]),
  fetches: /^(?:install|add|get|update|upgrade|sync|search|download|publish|lock)(?= |$)/,
};

/** Words of shells, what starts other programs, and languages. */
export const SHELL_ROWS: Rows = [
  // Words that only steer the shell.
  row(
    ': true false exit return set unset unalias local declare typeset readonly let shift wait jobs fg bg disown ulimit umask history ' +
      'clear read break continue getopts mapfile readarray hash pwd export setlocal endlocal rem cls title color chcp {',
    { opens: 'names' },
  ),
  row('cd chdir pushd popd set-location', { opens: 'names' }),
  row('for case [[', { opens: 'given' }),
  // A plainer shell than bash takes it for brackets around commands: "i++" is none, "rm x" would be one.
  row('((', { opens: 'names', red: ({ own }) => !/^[\w+*=%-]*$/.test(own[0]?.text ?? '') }),
  row('alias', { opens: 'names', red: hasWord(/=/) }),
  row('echo printf write-output write-host', { opens: 'nothing' }),
  row('do then else', { opens: 'given', runs: behind() }),
  row('if', { opens: 'given', runs: condition }),
  row('source . call', { opens: 'given', passesOn: true, keeps: true, runs: script }),
  row('eval', { opens: 'given', runs: joined() }),
  row('trap', { opens: 'given', runs: ([text, signal]) => (text && signal ? [{ text: [text] }] : []) }),

  // What acts as somebody else.
  row('sudo', {
    opens: 'names',
    red: true,
    runs: behind(
      /^-[a-zA-Z]*[CDghpRrTtUu]$|^--(?:user|group|host|prompt|role|type|chdir|chroot|other-user|command-timeout)$/,
    ),
  }),
  row('doas pkexec run0 gsudo', { opens: 'names', red: true, runs: behind(/^-[a-zA-Z]*[Cu]$/) }),
  row('su runas', { opens: 'names', red: true, runs: optionText(/^(?:-c|--command=?)/) }),

  // What starts the program behind it.
  row('env', {
    opens: 'names',
    runs: either(optionText(/^(?:-S|--split-string=?)/), behind(/^-[a-zA-Z]*[Cu]$|^--(?:unset|chdir)$/)),
  }),
  row('command builtin', { opens: 'names', runs: (words) => (onlyTells({ words }) ? [] : behind()(words)) }),
  row('nohup setsid busybox start', { opens: 'names', runs: behind() }),
  row('exec', { opens: 'names', runs: behind(/^-a$/) }),
  row('nice', { opens: 'names', runs: behind(/^-n$|^--adjustment$/) }),
  row('time', { opens: 'names', runs: behind(/^-[a-zA-Z]*[fo]$|^--(?:format|output)$/) }),
  row('timeout gtimeout', { opens: 'names', runs: waits(/^-[ks]$|^--(?:signal|kill-after)$/, 1) }),
  row('stdbuf', { opens: 'names', runs: behind(/^-[ioe]$/) }),
  row('ionice', { opens: 'names', runs: behind(/^-[cn]$/) }),
  row('xargs', {
    opens: 'names',
    runs: behind(/^-[a-zA-Z0-9]*[adEILnPRSs]$|^--(?:arg-file|delimiter|max-args|max-chars|max-lines|max-procs)$/),
  }),
  row('parallel', { opens: 'names', runs: either(joined(PARALLEL), () => [{ input: 'text' }]) }),
  row('watch', { opens: 'names', runs: joined(/^-n$|^--interval$/) }),
  row(
    'cross-env caffeinate unbuffer strace ltrace valgrind gdb unshare systemd-run arch prlimit runuser firejail xvfb-run coproc ' +
      'noglob nocorrect gtime hyperfine entr watchexec nodemon chronic sem screen nix-shell proxychains',
    { opens: 'names', runs: textsOrProgram() },
  ),
  row('dotenv', { opens: 'names', runs: either(onAction([/^run$/, somewhereBehind()]), somewhereBehind()) }),
  row('flock chroot taskset chrt setarch', { opens: 'names', runs: textsOrProgram(1) }),
  row('tmux', {
    opens: 'names',
    runs: onAction([/^(?:new|new-session|neww|new-window|splitw|split-window)$/, textsOrProgram()]),
  }),
  row('script', { opens: 'names', runs: optionText(/^(?:-[a-zA-Z]*c|--command=?)/) }),
  row('forfiles', { opens: 'names', runs: optionText(/^\/c$/i) }),
  row('conda mamba', { ...ENVIRONMENT, red: /^(?:install|add|tool)(?: |$)/ }),
  row('poetry pipenv pdm pixi hatch rye', { ...ENVIRONMENT, red: /^publish(?: |$)/ }),
  row('op dotenvx volta devbox mise asdf fnm rbenv pyenv', {
    opens: 'along',
    runs: onAction([/^(?:run|exec|x)$/, somewhereBehind()]),
    login: /^(?:read|item get)(?: |$)/,
  }),
  row('doppler infisical', {
    opens: 'along',
    runs: onAction([/^run$/, somewhereBehind()]),
    login: /^(?:secrets|export)(?: |$)/,
  }),
  row('direnv nvm aws-vault', { opens: 'along', runs: onAction([/^exec$/, somewhereBehind(1)]) }),

  // What runs commands.
  row('sh bash zsh dash ksh ash fish csh tcsh', { opens: 'given', speaks: 'sh', runs: shell }),
  row('ssh', {
    opens: 'given',
    speaks: 'sh',
    isElsewhere: true,
    visits: true,
    // Input given to `ssh` goes to the other machine, whatever its words say.
    sends: ({ input }) => input !== null,
    runs: either(joined(SSH, 1), () => [{ input: 'text' }]),
  }),
  row('cmd', {
    opens: 'given',
    runs: (words) => {
      // The first switch counts. A later one belongs to the inner command, as in `cmd /c cmd /c
      // del a`, and stays part of the text.
      const at = words.findIndex(({ text }) => /^\/[ck]$/i.test(text));
      // All words behind the switch form one command line, quoted or not. Without a switch, or
      // with none behind it, `cmd` reads its commands from the input.
      return at >= 0 && at + 1 < words.length ? [{ text: words.slice(at + 1) }] : [{ input: 'text' }];
    },
  }),
  row('powershell pwsh', {
    opens: 'given',
    speaks: 'powershell',
    red: hasWord(/^[-/]e(?:c|nc\w*)?$/i),
    runs: (words) => {
      // Finds `-Command`, or the first word that is no option, since a command may stand there
      // without one.
      const at = words.findIndex(({ text }) => /^-c(?:ommand)?$/i.test(text) || !text.startsWith('-'));
      // The option itself is left out, but a plain word already belongs to the command:
      // `-NoProfile -c ls` and `-NoProfile ls` both give `ls`.
      const text = words.slice(words[at]?.text.startsWith('-') ? at + 1 : at);
      // The test for -1 is needed: with `-NoProfile` alone, `slice(-1)` above has taken that
      // option as text, though the commands come from the input.
      return at < 0 || text.length === 0 ? [{ input: 'text' }] : [{ text }];
    },
  }),
  // Most often it is a text that was just downloaded.
  row('iex invoke-expression', { opens: 'given', red: true }),

  // Languages.
  row('python py', {
    opens: 'given',
    hasLanguage: true,
    runs: language(/^-[bBdEiIOqsSuvx]*c/, /^-[WX]$/, /^-[bBdEiIOqsSuvx]*m$/),
  }),
  row('node tsx ts-node', {
    opens: 'given',
    hasLanguage: true,
    runs: language(/^(?:-[ep]+|--(?:eval|print)=?)/, /^(?:-[rC]|--(?:require|import|loader|conditions))$/),
  }),
  row('perl', {
    opens: 'given',
    hasLanguage: true,
    inPlace: /^-[pnlaw0]*i/,
    runs: language(/^-[pnlaw0-9sF,:]*[eE]/, /^-I$/),
  }),
  row('ruby', {
    // `ruby -run -e httpd` serves a folder, so more is opened than the words name.
    opens: (call) => (hasWord(/^-run$/)(call) ? 'around' : 'given'),
    hasLanguage: true,
    runs: language(/^-[a-z]*e/, /^-[rI]$/),
  }),
  row('php', {
    // `php -S` starts a web server for a folder. The same option is in the second pattern below,
    // so that its address isn't taken for the script.
    opens: (call) => (hasWord(/^-S$/)(call) ? 'around' : 'given'),
    hasLanguage: true,
    runs: language(/^-r/, /^-[dcSt]$/),
  }),
  row('lua tclsh rscript julia osascript', { opens: 'given', hasLanguage: true, runs: language(/^-e/, /^-l$/) }),
  row('deno', {
    opens: 'along',
    hasLanguage: true,
    red: hasWord(/^(?:-g|--global)$/),
    runs: onAction(
      [/^eval$/, (words) => words.slice(0, 1).map((code) => ({ code }))],
      [/^run$/, language(/(?!)/)],
      [/^task$/, task],
    ),
  }),
  // Whoever asks such a server gets all that lies in the folder.
  row('http.server simplehttpserver', { opens: 'around' }),
  row('java kotlin', { opens: 'given' }),
];
