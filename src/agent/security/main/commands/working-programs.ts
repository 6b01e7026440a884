import { normalizeProgramName } from '../../shared/command-safety';
import { placeOfAction } from '../../shared/general-options';
import { nameSet } from '../../shared/program-words';
import type { ShellWord } from '../../shared/shell-line';
import { runsOthers, type StartedProgram } from '../../shared/started-programs';

/**
 * What programs that do more than read do with files. Whoever isn't here counts as showing all that lies in the folder where
 * it runs.
 */

/** Words of the shell, and programs that only deal with names, places and rights. */
const ONLY_NAMES = nameSet(
  [
    'then fi else do done esac ; { } ! : true false cd chdir pushd popd set-location export set unset alias unalias local return exit',
    'shift wait jobs fg bg disown ulimit umask history clear read mkdir md touch mkfifo truncate ls dir du df stat test [',
    'basename dirname realpath readlink pwd sleep seq yes tput printenv env uuidgen bc expr who w last lscpu lsblk lsusb lspci mount dmesg',
    'fuser tmux screen exa eza say pbpaste vmstat iostat apt-cache',
  ].join(' '),
);

/** They work with a project, or with no files at all: what they are pointed to in the workspace isn't shown as a whole. */
const WORKS_ALONG = nameSet(
  [
    'kill pkill killall pgrep top htop lsof netstat ss ifconfig ip ping ping6 traceroute nslookup dig host systemctl service',
    'journalctl launchctl open start explorer xdg-open code pbcopy ssh-agent man',
    'npm npx pnpm yarn bun deno corepack nvm tsc vite vitest jest mocha eslint prettier biome stylelint playwright next webpack',
    'rollup esbuild turbo nx pytest tox nox ruff black isort mypy flake8 pylint uv poetry pip pip3 pipenv conda mamba virtualenv',
    'cargo rustc rustup go gofmt make cmake ninja meson gcc g++ cc c++ clang clang++ ld javac mvn gradle gradlew sbt dotnet msbuild',
    'swift swiftc xcodebuild pod flutter dart adb bundle bundler gem rake rails rspec rubocop composer phpunit pre-commit',
    'brew port apt apt-get dpkg dnf yum pacman snap winget choco scoop terraform tofu helm gcloud az docker-compose flask uvicorn gunicorn',
    'coverage ctest bazel just vagrant packer minikube kind wrangler heroku fly flyctl railway supabase serverless expo eas ngrok act',
    'storybook cypress lighthouse electron electron-builder tauri kotlinc scalac ghc cabal stack mix zig',
    'streamlit jupyter hugo jekyll mkdocs sphinx-build ansible ansible-playbook alembic vercel netlify firebase',
  ].join(' '),
);
/** The same of programs of which it depends on the first word behind them. */
const CALLS_ALONG =
  /^(?:docker|podman) (?:build|ps|images|logs|start|stop|restart|pull|inspect|network|volume|info|version)\b/;

/** They show, copy or pack what they are given, and open nothing else. */
export const PASSES_ON = nameSet(
  [
    'cp copy xcopy robocopy copy-item tar zip gzip bzip2 xz 7z 7za rsync scp sftp split dd install base64 base32 openssl strings',
    'bat glow yq xmllint shuf csvlook csvcut csvstat csvgrep mlr xsv hexyl',
    'less more iconv pr fmt expand source . aws gsutil rclone ossutil coscli s3cmd mc',
  ].join(' '),
);

/** Those of them that leave it as it is. */
export const ONLY_SHOWS = nameSet(
  'cp copy xcopy robocopy copy-item zip scp base64 base32 strings bat glow less more source . pr fmt expand shuf hexyl',
);
/** They change files of which they only need the name. */
export const CHANGES_NAMED = nameSet('chmod chown chgrp truncate mkfifo mkdir md touch');

/** They open what they are given, and nothing else. */
const OPENS_GIVEN = nameSet(
  [
    'for case select in mv move move-item rm ln mklink unzip gunzip tee sponge patch vi vim nano dos2unix unix2dos',
    'curl wget aria2c http https ssh yt-dlp nc telnet ftp gh glab ffmpeg ffprobe convert magick mogrify identify montage sips cwebp',
    'pandoc pdftotext pdftoppm pdfinfo pdfunite qpdf gs wkhtmltopdf libreoffice soffice textutil tesseract exiftool mediainfo zipinfo',
    'rename latexmk xelatex pdflatex typst dot gnuplot sox lame jpegoptim optipng pngquant svgo unrar ebook-convert plutil',
    'sqlite3 duckdb psql mysql mariadb redis-cli mongosh docker podman kubectl python py node tsx ts-node ruby perl php lua java kotlin',
    'rscript julia osascript powershell pwsh cmd sh bash zsh dash eval trap sudo su crontab at',
  ].join(' '),
);

/** Whoever asks such a server gets all that lies in the folder. */
const SERVES_FOLDER = /^(?:python[\d.]* -m (?:http\.server|SimpleHTTPServer)|php (?:.* )?-S|ruby -run)/;

/** From nothing but names to all that lies around it. */
export type Reach = 'names' | 'along' | 'given' | 'around';

/** `isOwn`: it belongs to the project. What such a program does by itself isn't judged. */
export function reachOf(name: string, words: readonly string[], isOwn: boolean): Reach {
  const isAsked = words.length === 1 && /^--(?:version|help)$/.test(words[0]!);
  if (isAsked || ONLY_NAMES.has(name)) return 'names';
  // Of a whole folder, it is more than the name.
  if (/^ch(?:mod|own|grp)$/.test(name))
    return words.some((word) => /^-\w*R|^--recursive/.test(word)) ? 'along' : 'names';
  if (name === 'git') return reachOfGit(words.slice(placeOfAction(words)).join(' '));
  if (SERVES_FOLDER.test([name, ...words].join(' '))) return 'around';
  if (/^python[\d.]*$/.test(name)) return words[0] === '-m' && WORKS_ALONG.has(words[1] ?? '') ? 'along' : 'given';
  if (WORKS_ALONG.has(name) || CALLS_ALONG.test(`${name} ${words[0]}`)) return 'along';
  return OPENS_GIVEN.has(name) || PASSES_ON.has(name) || isOwn ? 'given' : 'around';
}

/** Calls of git that show nothing of what stands in files. */
const GIT_WORKS = new RegExp(
  `^(?:${[
    'merge|pull|fetch|init|branch|switch|cherry-pick|revert|rm|submodule|push|rebase|clean|am|apply|bisect|gc|lfs|tag|ls-remote|check-ignore',
    '(?:add|commit|checkout|reset|restore|stash(?! (?:show|list)))(?!.* -(?:-patch|-verbose|[a-z]*[pv]))',
    'remote (?:add|remove|rm|rename|set-url|prune|update)|worktree (?:add|remove|move|lock|unlock|prune)',
    'config (?!.*-(?:-get|-list|l\\b|-show))(?:--\\w+ )*\\S+ \\S+',
  ].join('|')})(?= |$)`,
);

/** `call`: from the first word that is no general option. */
function reachOfGit(call: string): Reach {
  // A message may come out of a file.
  if (/^(?:clone|mv) |^(?:commit|tag|merge) (?:.* )?(?:-\w*F|--file)/.test(call)) return 'given';
  return GIT_WORKS.test(call) ? 'names' : 'around';
}

/** The program that another one starts, where it is one that shows files. */
export function startedBy(program: StartedProgram, isReader: (name: string) => boolean): StartedProgram | null {
  if (!runsOthers(program)) return null;
  const { words } = program;
  const at = words.findIndex(
    ({ text }) => /^\w/.test(text) && (isReader(text) || PASSES_ON.has(text) || OPENS_GIVEN.has(text)),
  );
  return at < 0
    ? null
    : { name: normalizeProgramName(words[at]!.text), program: words[at]!, words: words.slice(at + 1) };
}

/** Lists of files, which such programs open besides. */
const GIVES_LIST = /^(?:@|-@|-\w*T$|--(?:files-from|include-from|from-file|files0-from))/;

/** Whether a program that shows, copies or packs gets names that nobody can tell beforehand. */
export const getsList = (name: string, words: readonly string[]): boolean =>
  PASSES_ON.has(name) && words.some((word) => GIVES_LIST.test(word));

/** Options that write in place, or go on for ever; without them it can be told what is read. */
const DEEDS = new Map([
  ['sed', /^-i|^--in-place/],
  ['sort', /^-o$|^--output=/],
  ['tail', /^(?:-[fF]|--follow(?:=.*)?)$/],
]);

export function withoutDeeds(name: string, words: readonly ShellWord[]): ShellWord[] {
  const deed = DEEDS.get(name);
  const isDeed = (word?: ShellWord): boolean => word !== undefined && deed!.test(word.text);
  // The file that is written stands behind it; to macOS, so does an ending for the old one.
  const isValue = (word: ShellWord, before?: ShellWord): boolean =>
    isDeed(before) && (before!.text === '-o' || word.text === '');
  return deed ? words.filter((word, at) => !isDeed(word) && !isValue(word, words[at - 1])) : [...words];
}
