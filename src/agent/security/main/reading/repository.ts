import { resolve } from 'node:path';
import { isThere } from '../../../../base/files/main/is-there';
import { isPathInside } from '../../../../base/files/main/paths';
import type { RunResult } from '../../../../base/process/main/run-program';
import { literally, secretIn } from '../../shared/secret-files';
import { holdsLogin } from '../login-files';
import type { GitCall } from './git-commands';
import { hidesBelow, isAnyHidden, type Sight, secretsAmong } from './sight';
import { wholeAnswer } from './whole-answer';

const LIMIT_MS = 2000;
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
  private opened: Promise<Doubt | null> | undefined;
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
  async complete(call: GitCall): Promise<string[] | Doubt> {
    this.opened ??= this.open();
    const doubt = await this.opened;
    if (doubt) return doubt;
    if (TELLS_SETTINGS.test(call.name) && (await this.tellsLogin(call))) return 'hides';
    if (!this.exists) return readsAnyFiles(call) ? 'hides' : [...call.words, ...call.versions];
    const isBlame = call.name === 'blame' || call.name === 'annotate';
    const named = isBlame && this.ignoresRevisions ? 'asks' : await this.sort(call);
    if (typeof named === 'string') return named;
    if (call.name === 'grep') named.paths.push(...(await this.leftOut(call, named)));
    const { versions, objects, paths } = named;
    if ((await this.showsHidden(call, named)) || this.isUnknown) return 'hides';
    return [...call.words, ...versions, ...objects, ...(call.paths ? ['--', ...paths] : [])];
  }

  private async tellsLogin({ words }: GitCall): Promise<boolean> {
    const told = await this.ask(...words);
    // Who asks for one gets no name with it. And a branch may be called "auth".
    const settings = `${words.at(-1)}=${told?.out}`.replace(/^(\w+)\.(?!\w+:\/\/)[^=\n]*\.(?=[\w-]+=)/gm, '$1.');
    return holdsLogin(settings);
  }

  private async open(): Promise<Doubt | null> {
    const [places, settings] = await Promise.all([
      this.ask('rev-parse', '--absolute-git-dir', '--git-common-dir', '--show-toplevel'),
      this.ask('config', '--list', '--show-scope', '--name-only', '-z'),
    ]);
    if (!places || !settings) return 'asks';
    const folders = places.out.split('\n').filter(Boolean);
    if (folders.length === 0) return /not a git repository/.test(places.err) ? null : 'asks';
    if (folders.length > 3 || settings.code !== 0) return 'asks';
    this.exists = true;
    if (await isAnyHidden(folders, this.folder, this.sight)) return 'hides';
    for (const folder of folders.slice(0, 2)) if (await this.leadsOut(resolve(this.folder, folder))) return 'hides';
    this.top = folders[2] ?? this.folder;
    const parts = settings.out.split('\0');
    const own = parts.filter((_, at) => at % 2 === 1 && /^(?:local|worktree)$/.test(parts[at - 1]!));
    this.ignoresRevisions = parts.includes('blame.ignorerevsfile');
    return own.every((name) => HARMLESS.test(name)) ? null : 'asks';
  }

  /** Git shows what it can't make sense of among its own files. One that came in an archive may have links there. */
  private leadsOut(folder: string): Promise<boolean> {
    const passesOver = (path: string): boolean => /[\\/]objects[\\/](?:pack|[\da-f]{2})$/.test(path);
    return hidesBelow(folder, { followsLinks: true, onlyLinks: true, passesOver }, this.sight);
  }

  /** Tells versions, files of versions ("HEAD:a.txt") and paths apart, as git does, and looks whether they may be read. */
  private async sort({ name, versions: words, paths }: GitCall): Promise<Named | Doubt> {
    const found: Named = { versions: [], objects: [], paths: [...(paths ?? [])] };
    for (const [at, word] of words.entries()) {
      if (at > MAX_VERSIONS) return 'asks';
      const [, version, path] = /^(:[0-3]|[^:]*):([^:^{]+)$/.exec(word) ?? [];
      if (path !== undefined) {
        if (!/^(?:diff|show|cat-file)$/.test(name) || /^[/(!^]/.test(path)) return 'asks';
        if (!/^(?::\d)?$/.test(version!) && !(await this.isCommit(version!))) return 'hides';
        const place = resolve(/^\.\.?\//.test(path) ? this.folder : this.top, path);
        if (this.sight.isHidden(place) || (await this.showsMore(name, word))) return 'hides';
        found.objects.push(word);
        continue;
      }
      if (word.includes(':')) return 'hides';
      const kinds = await this.kindsIn(word);
      if (kinds.has('none') && paths && (await this.isPath(word))) {
        found.paths.unshift(...words.slice(at));
        break;
      }
      // Any other object could be a file, named by its number. Of one that isn't there git says so.
      if (kinds.has('other')) return 'hides';
      found.versions.push(word);
    }
    const files = found.paths.filter((path) => !path.startsWith(':'));
    if (await isAnyHidden(files, this.folder, this.sight)) return 'hides';
    return name === 'diff' && !this.comparesVersions(found) ? 'asks' : found;
  }

  /**
   * Whether an object of a version would show files that it doesn't name, as a folder that is compared or a submodule does,
   * or a login that stood in it then.
   */
  private async showsMore(name: string, object: string): Promise<boolean> {
    const kind = await this.ask('cat-file', '-t', object);
    if ((name === 'diff' ? /^(?:tree|commit)/ : /^commit/).test(kind?.out ?? '')) return true;
    if (secretIn(object.replace(/^[^:]*:(?:\d:)?/, ''))?.secrecy !== 'maybe') return false;
    return holdsLogin((await this.ask('cat-file', '-p', object))?.out ?? '');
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
  private async kindsIn(word: string): Promise<Set<'commit' | 'other' | 'none'>> {
    const ends = word
      .replace(/^\^/, '')
      .replace(/\^(?:[!@]|-\d*)$/, '')
      .split(/\.{2,3}/);
    const kinds = ends.filter(Boolean).map(async (end) => {
      if (await this.isCommit(end)) return 'commit';
      return (await this.names(end)) ? 'other' : 'none';
    });
    return new Set(ends.length > 2 || kinds.length === 0 ? ['other'] : await Promise.all(kinds));
  }

  private isCommit(version: string): Promise<boolean> {
    return this.names(`${version}^{commit}`);
  }

  private async names(version: string): Promise<boolean> {
    return (await this.ask('rev-parse', '--verify', '--quiet', version))?.code === 0;
  }

  private async isPath(word: string): Promise<boolean> {
    return /[*?[]/.test(word) || (await isThere(resolve(this.folder, word)));
  }

  /** What a search mustn't look into. In a version other files may hold secrets than now. */
  private async leftOut({ words }: GitCall, { versions }: Named): Promise<string[]> {
    if (versions.length === 0 && !words.includes('--cached')) {
      const places = await this.secretPlaces(words.includes('--untracked'));
      return places.map((place) => `:(top,exclude,icase,glob)**/${place}`);
    }
    const listings =
      versions.length > 0
        ? versions.map((version) => ['ls-tree', '-r', '-z', '--name-only', '--full-tree', version])
        : [['ls-files', '-z', '--full-name', ':/']];
    const listed = await Promise.all(listings.map((listing) => this.ask(...listing)));
    const names = new Set(listed.flatMap((answer) => answer?.out.split('\0') ?? []));
    return [...names].filter((name) => secretIn(name)).map((name) => `:(top,exclude,literal)${name}`);
  }

  private async secretPlaces(alsoUntracked: boolean): Promise<string[]> {
    const kinds = ['--cached', ...(alsoUntracked ? ['--others'] : [])];
    const listed = await this.ask('ls-files', '-z', '--full-name', ...kinds, ':/');
    const paths = listed?.out.split('\0').map((name) => resolve(this.top, name)) ?? [];
    const secrets = await secretsAmong(paths, this.sight);
    return secrets.map(({ place, isFolder }) => literally(place) + (isFolder ? '/**' : ''));
  }

  private async showsHidden(call: GitCall, { versions, objects, paths }: Named): Promise<boolean> {
    const { name, listing } = call;
    // A search leaves secret names out by itself.
    if (name === 'grep' && !this.sight.mayHide(this.top))
      return this.listsHidden({ ...call, listing: REPLACED }, [], paths);
    if (listing === null && COMPARES_FILES.test(name)) return (await this.ask(...REPLACED))?.code !== 0;
    const onlyObjects = objects.length > 0 && versions.length === 0;
    return listing !== null && !onlyObjects && this.listsHidden(call, versions, paths);
  }

  private async listsHidden(call: GitCall, versions: readonly string[], paths: readonly string[]): Promise<boolean> {
    const listing = call.listing ?? [];
    const isSearch = listing[0] === 'grep';
    const end = listing[0] === 'stash' ? [] : ['--', ...paths];
    const answer = await this.ask(...listing, ...versions, ...end);
    if (!answer || (answer.code !== 0 && !(isSearch && answer.code === 1))) return true;
    // Among them stand marks such as "M", which do no harm as names.
    const names = answer.out.split('\0').filter(Boolean);
    const listed = isSearch && versions.length > 0 ? names.map((name) => name.replace(/^[^:]*:/, '')) : names;
    const files = [...new Set(listed)];
    if (await isAnyHidden(files, this.top, this.sight)) return true;
    const doubtful = call.name === 'grep' ? [] : files.filter((file) => secretIn(file)?.secrecy === 'maybe');
    return doubtful.length > 0 && this.showsLogin(call, versions, doubtful);
  }

  /** What stands in such files now says nothing of other versions. */
  private async showsLogin(call: GitCall, versions: readonly string[], files: readonly string[]): Promise<boolean> {
    if (!call.paths) return true;
    const shown = await this.ask(...call.words, ...versions, '--', ...files.map((file) => `:(top,literal)${file}`));
    return shown?.code !== 0 || holdsLogin(shown.out);
  }

  private async ask(...args: string[]): Promise<RunResult | null> {
    const env = { ...this.env, LC_ALL: 'C' };
    const answer = await wholeAnswer('git', ['--no-pager', ...args], { cwd: this.folder, env, timeoutMs: LIMIT_MS });
    if (!answer) this.isUnknown = true;
    return answer;
  }
}
