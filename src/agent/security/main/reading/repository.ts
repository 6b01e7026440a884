import { resolve } from 'node:path';
import { isPathInside } from '../../../../base/files/main/paths';
import { secretIn } from '../../shared/secret-files';
import { holdsLogin } from '../login-files';
import type { GitCall } from './git-commands';
import { hiddenBelow, isAnyHidden, type Sight, UNREADABLE } from './sight';
import { type Answer, wholeAnswer } from './whole-answer';
import { isThere } from './wildcards';

const MAX_VERSIONS = 10;

const anyOf = (names: string): string => `(?:${names.replaceAll(' ', '|')})`;

/**
 * Settings that a repository may have: they start nothing and name no file that a reading command opens. A list of the
 * others would never be whole.
 */
const HARMLESS = new RegExp(
  `^(?:${[
    `core\\.${anyOf(
      'repositoryformatversion filemode bare logallrefupdates ignorecase precomposeunicode symlinks autocrlf eol safecrlf ' +
        'longpaths quotepath hookspath fsmonitor untrackedcache whitespace compression preloadindex abbrev editor ' +
        'sshcommand pager commentchar protecthfs protectntfs worktree sparsecheckout sparsecheckoutcone',
    )}`,
    `extensions\\.${anyOf('worktreeconfig objectformat refstorage')}`,
    `remote\\..+\\.${anyOf('url pushurl fetch push tagopt prune gh-resolved')}`,
    `submodule\\..+\\.${anyOf('url active branch update')}`,
    `${anyOf(
      'branch user author committer pull push fetch rebase commit tag color advice init gc maintenance credential http ' +
        'gui rerere receive index gitflow',
    )}\\..+`,
    // Its extensions are programs.
    `lfs\\.(?:${anyOf('repositoryformatversion url pushurl locksverify fetchinclude fetchexclude')}|.+\\.${anyOf('access locksverify')})`,
    'merge\\.[^.]+',
    'gpg\\.(?:format|ssh\\.allowedsignersfile)',
    'blame\\.ignorerevsfile',
    `log\\.${anyOf('date decorate abbrevcommit')}`,
    `diff\\.${anyOf('algorithm renames renamelimit colormoved noprefix mnemonicprefix context interhunkcontext')}`,
  ].join('|')})$`,
  's',
);

/** "asks": it may do more than read. "hides": it may show what the agent mustn't see. */
export type Doubt = 'asks' | 'hides';

/** Outside of repositories git compares any two files or folders, and may search through them. */
const readsAnyFiles = ({ name, versions, paths }: GitCall): boolean =>
  name === 'grep' || (name === 'diff' && versions.length + (paths?.length ?? 0) > 0);

/** Files that are gone, also because a link stands in the place of their folder. A search would follow it. */
const REPLACED = ['diff-files', '--ignore-submodules=dirty', '--name-only', '--diff-filter=D', '-z'];

/**
 * They look into submodules. An error there shows how a file of git's own begins, which can be a link to any: the call asks
 * when the same look fails beforehand.
 */
const COMPARES_FILES = /^(?:status|diff|ls-files)$/;

/** Many an address of a remote has a token in it. */
const TELLS_SETTINGS = /^(?:config|remote)$/;

/** What a call names: versions, files of versions, and paths. */
type Named = Record<'versions' | 'objects' | 'paths', string[]>;

/** What git would do in a folder, found out before it does. */
export class Repository {
  /** The folder whose files it keeps, or, without such a one, where the command runs. */
  private top: string;
  private exists = false;
  /** It names a file of versions that a blame reads, and shows when it holds something else. */
  private ignoresRevisions = false;
  private opened: Doubt | null | undefined;
  /** Git hasn't answered, or said more than can be looked over. Then nothing is known. */
  private isUnknown = false;

  constructor(
    private readonly folder: string,
    private readonly env: NodeJS.ProcessEnv,
    private readonly sight: Sight,
  ) {
    this.top = folder;
  }

  /** A call as it can run, or the reason why not. */
  complete(call: GitCall): string[] | Doubt {
    if (this.opened === undefined) this.opened = this.open();
    if (this.opened) return this.opened;
    if (TELLS_SETTINGS.test(call.name) && this.tellsLogin(call)) return 'hides';
    if (!this.exists) return readsAnyFiles(call) ? 'hides' : [...call.words, ...call.versions];
    const isBlame = call.name === 'blame' || call.name === 'annotate';
    const named = isBlame && this.ignoresRevisions ? 'asks' : this.sort(call);
    if (typeof named === 'string') return named;
    const leftOut = call.name === 'grep' ? this.leftOut(call, named) : [];
    if (leftOut === 'hides') return leftOut;
    named.paths.push(...leftOut);
    const { versions, objects, paths } = named;
    if (this.showsHidden(call, named) || this.isUnknown) return 'hides';
    return [...call.words, ...versions, ...objects, ...(call.paths ? ['--', ...paths] : [])];
  }

  private tellsLogin({ words }: GitCall): boolean {
    const told = this.ask(...words);
    // Who asks for one gets no name with it. And a branch may be called "auth".
    const settings = `${words.at(-1)}=${told?.out}`.replace(/^(\w+)\.(?!\w+:\/\/)[^=\n]*\.(?=[\w-]+=)/gm, '$1.');
    return holdsLogin(settings);
  }

  private open(): Doubt | null {
    const places = this.ask('rev-parse', '--absolute-git-dir', '--git-common-dir', '--show-toplevel');
    const settings = this.ask('config', '--list', '--show-scope', '--name-only', '-z');
    if (!places || !settings) return 'asks';
    const folders = places.out.split('\n').filter(Boolean);
    if (folders.length === 0) return /not a git repository/.test(places.err) ? null : 'asks';
    if (folders.length > 3 || settings.code !== 0) return 'asks';
    this.exists = true;
    if (isAnyHidden(folders, this.folder, this.sight)) return 'hides';
    for (const folder of folders.slice(0, 2)) if (this.leadsOut(resolve(this.folder, folder))) return 'hides';
    this.top = folders[2] ?? this.folder;
    const parts = settings.out.split('\0');
    const own = parts.filter((_, at) => at % 2 === 1 && /^(?:local|worktree)$/.test(parts[at - 1]!));
    this.ignoresRevisions = parts.includes('blame.ignorerevsfile');
    return own.every((name) => HARMLESS.test(name)) ? null : 'asks';
  }

  /** Git shows what it can't make sense of among its own files. One that came in an archive may have links there. */
  private leadsOut(folder: string): boolean {
    const passesOver = (path: string): boolean => /[\\/]objects[\\/](?:pack|[\da-f]{2})$/.test(path);
    const hidden = hiddenBelow(folder, { followsLinks: true, onlyLinks: true, passesOver }, this.sight);
    return !hidden.next().done;
  }

  /** Tells versions, files of versions ("HEAD:a.txt") and paths apart, as git does, and looks whether they may be read. */
  private sort({ name, versions: words, paths }: GitCall): Named | Doubt {
    const found: Named = { versions: [], objects: [], paths: [...(paths ?? [])] };
    for (const [at, word] of words.entries()) {
      if (at > MAX_VERSIONS) return 'asks';
      const [, version, path] = /^(:[0-3]|[^:]*):([^:^{]+)$/.exec(word) ?? [];
      if (path !== undefined) {
        if (!/^(?:diff|show|cat-file)$/.test(name) || /^[/(!^]/.test(path)) return 'asks';
        if (!/^(?::\d)?$/.test(version!) && !this.isCommit(version!)) return 'hides';
        const place = resolve(/^\.\.?\//.test(path) ? this.folder : this.top, path);
        if (this.sight.isHidden(place) || this.showsMore(name, word)) return 'hides';
        found.objects.push(word);
        continue;
      }
      if (word.includes(':')) return 'hides';
      const kinds = this.kindsIn(word);
      if (kinds.has('none') && paths && this.isPath(word)) {
        found.paths.unshift(...words.slice(at));
        break;
      }
      // Any other object could be a file, named by its number. Of one that isn't there git says so.
      if (kinds.has('other')) return 'hides';
      found.versions.push(word);
    }
    const files = found.paths.filter((path) => !path.startsWith(':'));
    if (isAnyHidden(files, this.folder, this.sight)) return 'hides';
    return name === 'diff' && !this.comparesVersions(found) ? 'asks' : found;
  }

  /**
   * Whether an object of a version would show files that it doesn't name, as a folder that is compared or a submodule does,
   * or a login that stood in it then.
   */
  private showsMore(name: string, object: string): boolean {
    const kind = this.ask('cat-file', '-t', object);
    if ((name === 'diff' ? /^(?:tree|commit)/ : /^commit/).test(kind?.out ?? '')) return true;
    if (secretIn(object.replace(/^[^:]*:(?:\d:)?/, ''))?.secrecy !== 'maybe') return false;
    return holdsLogin(this.ask('cat-file', '-p', object)?.out ?? '');
  }

  /**
   * Of more than two versions a diff shows how they were merged, without all names of a file. And with a path outside the
   * repository two files are compared, whatever git keeps of them.
   */
  private comparesVersions({ versions, paths }: { versions: string[]; paths: string[] }): boolean {
    const isPair = versions.length <= 2 && (versions.length < 2 || !versions.some((version) => version.includes('..')));
    return (
      isPair &&
      !versions.some((version) => /^\^|\^(?:[!@]|-\d*)$/.test(version)) &&
      paths.every((path) => path.startsWith(':') || isPathInside(resolve(this.folder, path), this.top))
    );
  }

  /** What a version names, or, in "A..B" and "^A", the ends of a range. */
  private kindsIn(word: string): Set<'commit' | 'other' | 'none'> {
    const ends = word
      .replace(/^\^/, '')
      .replace(/\^(?:[!@]|-\d*)$/, '')
      .split(/\.{2,3}/);
    const kinds = ends.filter(Boolean).map((end) => {
      if (this.isCommit(end)) return 'commit';
      return this.names(end) ? 'other' : 'none';
    });
    return new Set(ends.length > 2 || kinds.length === 0 ? ['other'] : kinds);
  }

  private isCommit(version: string): boolean {
    return this.names(`${version}^{commit}`);
  }

  private names(version: string): boolean {
    return this.ask('rev-parse', '--verify', '--quiet', version)?.code === 0;
  }

  private isPath(word: string): boolean {
    return /[*?[]/.test(word) || isThere(resolve(this.folder, word));
  }

  /** What a search leaves out: files with secrets. In a version others may hold them than now. */
  private leftOut({ words }: GitCall, { versions, paths }: Named): string[] | 'hides' {
    const isNow = versions.length === 0 && !words.includes('--cached');
    const kinds = ['--cached', ...(words.includes('--untracked') ? ['--others'] : [])];
    const listings = versions.map((version) => ['ls-tree', '-r', '--name-only', '--full-tree', version]);
    if (versions.length === 0) listings.push(['ls-files', '--full-name', ...kinds]);
    const leftOut = new Set<string>();
    for (const listing of listings) {
      const end = versions.length === 0 ? ['--', ...paths] : [];
      for (const name of this.ask(...listing, '-z', ...end)?.out.split('\0') ?? []) {
        const isHidden = this.sight.isHiddenEntry(resolve(this.top, name), false);
        const isSecret = secretIn(name) !== null;
        if (isHidden && (!isSecret || name.includes(UNREADABLE))) return 'hides';
        if (isSecret && (isHidden || !isNow)) leftOut.add(name);
      }
    }
    return [...leftOut].map((name) => `:(top,exclude,literal)${name}`);
  }

  private showsHidden(call: GitCall, { versions, objects, paths }: Named): boolean {
    const { name, listing } = call;
    if (name === 'grep') return this.listsHidden({ ...call, listing: REPLACED }, [], paths);
    if (listing === null && COMPARES_FILES.test(name)) return this.ask(...REPLACED)?.code !== 0;
    const onlyObjects = objects.length > 0 && versions.length === 0;
    return listing !== null && !onlyObjects && this.listsHidden(call, versions, paths);
  }

  private listsHidden(call: GitCall, versions: readonly string[], paths: readonly string[]): boolean {
    const listing = call.listing ?? [];
    const end = listing[0] === 'stash' ? [] : ['--', ...paths];
    const answer = this.ask(...listing, ...versions, ...end);
    if (answer?.code !== 0) return true;
    // Among them stand marks such as "M", which do no harm as names.
    const files = [...new Set(answer.out.split('\0').filter(Boolean))];
    // A search reads what lies on the disk, behind links, too.
    if (call.name === 'grep') return isAnyHidden(files, this.top, this.sight);
    if (files.some((file) => this.sight.isHiddenEntry(resolve(this.top, file), false))) return true;
    const doubtful = files.filter((file) => secretIn(file)?.secrecy === 'maybe');
    return doubtful.length > 0 && this.showsLogin(call, versions, doubtful);
  }

  /** What stands in such files now says nothing of other versions. */
  private showsLogin(call: GitCall, versions: readonly string[], files: readonly string[]): boolean {
    if (!call.paths) return true;
    const shown = this.ask(...call.words, ...versions, '--', ...files.map((file) => `:(top,literal)${file}`));
    return shown?.code !== 0 || holdsLogin(shown.out);
  }

  private ask(...args: string[]): Answer | null {
    const env = { ...this.env, LC_ALL: 'C' };
    const timeoutMs = this.sight.msLeft();
    const answer = wholeAnswer('git', ['--no-pager', ...args], { cwd: this.folder, env, timeoutMs });
    if (!answer) this.isUnknown = true;
    return answer;
  }
}
