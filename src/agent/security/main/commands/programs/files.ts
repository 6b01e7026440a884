/*
 * Ties programs that work with files to what a call of them may do, as data and small functions
 * over the words of the call. `LineReach` takes traits such as `opens`, `keeps`, `moves` and
 * `passesOn` from the row of a call, to settle which operations it asks the user's rules about and
 * how widely it searches folders. A row without `opens` counts there as 'around', the widest
 * reading, in which a name among the shell's readers is judged word by word. Names in one string
 * share all traits, so a program that differs in a single one needs a row of its own.
 */
import type { Call } from '../calls';
import { hasWord } from './fits';
import { type Opens, type Rows, row } from './row';
import type { Run, Runs } from './runs';
import { IN_PLACE, scripted } from './texts';
import {
  all,
  archived,
  behindOption,
  copied,
  coreFiles,
  guessedOperands,
  last,
  lastOfSeveral,
  operands,
} from './written';

/**
 * Spellings of `find` and `fd` together. The whole word has to fit, so `-executable`, a mere test
 * of `find`, starts no program.
 */
const EXECUTES = /^(?:-exec(?:dir)?|-ok(?:dir)?|-[xX]|--exec(?:-batch)?)$/;

/** Each program behind an option, up to the sign that ends it. */
const executed: Runs = (words) => {
  const runs: Run[] = [];
  for (let at = 0; at < words.length; at++) {
    if (!EXECUTES.test(words[at]!.text)) continue;
    // With `. -exec rm {} ; -print`, `at` is 1 and `end` is 4, which leaves `rm {}` as the run.
    const end = words.findIndex((word, i) => i > at && /^[;+]$/.test(word.text));
    // Without a closing sign, as `fd -x` allows, the program takes all remaining words; passing
    // the -1 on to `slice` would drop the last of them.
    const own = words.slice(at + 1, end < 0 ? undefined : end);
    // An option with nothing behind it names no program, so it gives no run.
    if (own.length > 0) runs.push({ words: own });
    // Skips the words just taken: in `-exec sh -x a ;` the `-x` belongs to `sh` and mustn't start
    // a second run.
    at += own.length;
  }
  return runs;
};

/** Everything below the root, the home folder or the present one. */
const deletesAll = hasWord(/^-[a-zA-Z]*r[a-zA-Z]*f|^-[a-zA-Z]*f[a-zA-Z]*r/);
/** Of a whole folder, it is more than the name. */
const ofFolder = (call: Call): Opens => (hasWord(/^-\w*R|^--recursive/)(call) ? 'along' : 'names');

/** Programs that work with the files that they are given. */
export const FILE_ROWS: Rows = [
  row(
    'ls dir du df stat test [ basename dirname realpath readlink sleep seq yes tput printenv uuidgen bc expr who w last lscpu lsblk ' +
      'lsusb lspci mount dmesg fuser exa eza say pbpaste vmstat iostat apt-cache',
    { opens: 'names' },
  ),
  // What certainly only reads is judged word by word (`reading`), so nothing has to be known of them here.
  row(
    'cat type head nl tac rev fold paste comm join od hexdump xxd wc diff cmp tree jq ps which whereis whoami id uname uptime cal ' +
      'sw_vers hostname date file md5sum sha1sum sha256sum sha512sum shasum free nproc groups uniq cut column ag ack fc ver vol ' +
      'where tasklist systeminfo ipconfig',
    {},
  ),
  row('find fd', { runs: executed, red: hasWord(/^-delete$/) }),

  row('rm', {
    opens: 'given',
    does: 'delete',
    red: true,
    // Both halves are needed: `rm -rf build` and `rm -rf *.log` pass here, while `rm -rf ~/old`
    // doesn't, since a leading "/" or "~" is enough. A "*" counts only as the whole word.
    refused: (call) => deletesAll(call) && call.words.some(({ live }) => /^(?:[/~]|\*$)/.test(live)),
  }),
  row('del erase', {
    opens: 'given',
    does: 'delete',
    red: true,
    // One switch is enough, joined or not (`/q`, `/s/q`), but some word must also begin with a
    // drive, as in `del /s C:\old`.
    refused: (call) => hasWord(/^(?:\/[sfq])+$/i)(call) && hasWord(/^[a-z]:/i)(call),
  }),
  row('trash trash-put rmdir unlink shred srm rd ri remove-item clear-recyclebin rimraf', {
    opens: 'given',
    does: 'delete',
    red: true,
  }),
  row('mv move move-item ren rename-item', { opens: 'given', does: 'delete', moves: true, writes: copied }),
  row('cp copy xcopy copy-item', { opens: 'given', passesOn: true, keeps: true, writes: copied }),
  row('robocopy', {
    ...{ opens: 'given', passesOn: true, keeps: true, writes: copied },
    // The target loses what the source doesn't have, or the other way round.
    red: hasWord(/^\/(?:mir|purge|move?)$/i),
  }),
  row('mkdir md touch', { opens: 'names', does: 'write' }),
  row('mklink fsutil out-file set-content add-content new-item', { opens: 'given', does: 'write' }),
  row('tee sponge', { opens: 'given', does: 'write', writes: operands }),
  row('chmod chown chgrp', { opens: ofFolder, writes: guessedOperands }),
  row('mkfifo', { opens: 'names', writes: guessedOperands }),
  row('truncate', { opens: 'names', writes: all(coreFiles, last) }),
  row('ln', { opens: 'given', writes: all(coreFiles, last) }),
  row('install dd', { opens: 'given', passesOn: true, writes: all(coreFiles, last) }),

  row('tar', {
    ...{ opens: 'given', passesOn: true, writes: archived },
    // Only the first word is looked at, with or without its dash: `xzf` and `-xzf` unpack, while
    // the "x" in `-cf box.tar` doesn't count.
    fillsFolder: ({ words }) => /^-?[a-z]*x/.test(words[0]?.text ?? ''),
  }),
  row('zip', {
    opens: 'given',
    passesOn: true,
    keeps: true,
    // The archive comes first and the sources behind it are only read, so the list is cut to one
    // before `last` picks from it. Uncut, `zip out.zip a b` would count `b` as written.
    writes: (given, words) => last(given.slice(0, 1), words),
  }),
  row('unzip', { opens: 'given', fillsFolder: true, writes: behindOption(/^-d$/) }),
  row('gzip bzip2 xz 7z 7za openssl xmllint csvlook csvcut csvstat csvgrep mlr xsv iconv', {
    opens: 'given',
    passesOn: true,
  }),
  row('base64 base32', { opens: 'given', passesOn: true, keeps: true, brings: true }),
  row('strings bat glow shuf hexyl less more pr fmt expand', { opens: 'given', passesOn: true, keeps: true }),
  row('split', { opens: 'given', passesOn: true, writes: lastOfSeveral }),
  row('yq', {
    ...{ opens: 'given', passesOn: true },
    inPlace: /^(?:-i|--inplace)$/,
  }),

  row('sed', { inPlace: IN_PLACE, texts: scripted() }),
  row('sort', { deeds: /^-o$|^--output=/ }),
  row('tail', { deeds: /^(?:-[fF]|--follow(?:=.*)?)$/ }),
  row('awk gawk mawk', { texts: scripted(/^-[Fv]$/) }),
  row('tr', { texts: (words) => words }),
  row('grep egrep fgrep', { texts: scripted(/^-[a-zA-Z]*[ABCmdD]$|^--(?:include|exclude|exclude-dir)$/) }),
  row('rg', { texts: scripted(/^-[a-zA-Z]*[ABCmgtTMjr]$|^--(?:glob|iglob|type)$/) }),
  row('findstr', { texts: scripted(undefined, /^\/[cg]:/i) }),

  row('ffmpeg convert magick', { opens: 'given', writes: lastOfSeveral }),
  row(
    'select in patch vi vim nano dos2unix unix2dos gunzip ffprobe mogrify identify montage sips cwebp pandoc pdftotext pdftoppm ' +
      'pdfinfo pdfunite qpdf gs wkhtmltopdf libreoffice soffice textutil tesseract exiftool mediainfo zipinfo rename latexmk xelatex ' +
      'pdflatex typst dot gnuplot sox lame jpegoptim optipng pngquant svgo unrar ebook-convert plutil',
    { opens: 'given' },
  ),
];
