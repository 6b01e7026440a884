/*
 * Brings skills from a file, a link, a GitHub repository or an earlier import into the library. A
 * request other than a confirmation gets a temporary folder, is fetched and unpacked there,
 * searched for skills and reviewed. If nothing is found risky the skills are copied at once;
 * otherwise folder and skills wait in `pending` under a token. `confirm` takes that token with the
 * chosen indexes and copies from the same folder, so nothing is fetched a second time. Whoever
 * holds the temporary folder last has to drop it.
 */
import { existsSync, mkdirSync, readdirSync, rmSync } from 'node:fs';
import { cp } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { attempt } from '../../../../base/data/shared/attempt';
import { randomText } from '../../../../base/data/shared/ids';
import { inWords } from '../../../../base/data/shared/in-words';
import { errorMessage } from '../../../../base/data/shared/objects';
import { kindOf } from '../../../../base/files/main/entry-kind';
import { isPathInside } from '../../../../base/files/main/paths';
import { dropAside, newAside } from '../../../../base/files/main/unfinished';
import { notDone } from '../../../../shell/bridge/shared/failures';
import type { SkillInstallRequest, SkillInstallResult, SkillReviewEntry } from '../../../../shell/bridge/shared/types';
import type { ModelEndpointConfig } from '../../../../shell/store/shared/records';
import type { SkillLibrary } from '../skill-library';
import { reviewSkillPackage } from '../skill-review';
import { downloadFile } from './download';
import { type FoundPackage, skillsIn } from './found-skills';
import { unpack } from './unpack';

export interface InstallerOptions {
  library: SkillLibrary;
  now: () => number;
  fetch: typeof fetch;
  /**
   * Null means that no model is set for reviews; a missing review is then no reason to ask.
   */
  utilityModel: () => ModelEndpointConfig | null;
  /**
   * Base address used for repositories in place of github.com; the tests put their local server
   * here.
   */
  github?: string;
  /** Skills that an import has brought. They are moved from here, so that they are asked about once. */
  brought: string;
}

interface PendingInstall {
  /**
   * Belongs to this entry while it waits; `skillDir` of the skills points into it, so it must
   * outlive them.
   */
  tmpDir: string;
  skills: FoundPackage[];
  expiresAt: number; // ms
}

type Source = Exclude<SkillInstallRequest, { type: 'confirm' }>;

const PENDING_SKILL_INSTALL_TTL = 600_000; // ms
const MAX_PENDING_SKILL_INSTALLS = 5;
const GITHUB_HOST = 'github.com';

/** What people copy from the browser, whichever tab they paste it into. */
const REPOSITORY_PAGE = /^https?:\/\/(?:www\.)?github\.com\/[^/?#]+\/[^/?#]+(?:\/(?:tree|blob)\/.*|\/?(?:[?#].*)?)$/;

/** Anybody on the way could have changed it. */
const PLAIN_HTTP = '来自不加密的链接（http），内容可能在途中被改动过';

const log = (...text: unknown[]): void => console.info('[agent-install-skill]', ...text);

/** Brings skills from elsewhere into the library. What the review finds risky waits for the user's yes. */
export class SkillInstaller {
  /**
   * A Map keeps the order of insertion, which `prune` uses as the order of age.
   */
  private readonly pending = new Map<string, PendingInstall>();

  constructor(private readonly options: InstallerOptions) {}

  async install(request: SkillInstallRequest): Promise<SkillInstallResult> {
    return request?.type === 'confirm' ? this.confirm(request) : this.fetchAndReview(request);
  }

  private async fetchAndReview(source: Source): Promise<SkillInstallResult> {
    const tmpDir = newAside(this.options.library.dir);
    let isWaiting = false;
    try {
      // A skill without a name of its own gets its folder's.
      const folder = join(tmpDir, 'extracted', source?.type === 'file' ? nameOfArchive(source.source) : '');
      mkdirSync(folder, { recursive: true });
      const { isSecure, part = '' } = await this.bring(source, tmpDir, folder);
      // With a wanted part only that folder is searched, so other skills of the repository are
      // neither reviewed nor offered.
      const skills = skillsIn(part ? partOf(folder, part) : folder);
      if (skills.length === 0) throw new Error('未找到技能文件。压缩包里需要包含 SKILL.md 文件');
      const reviews = await this.review(skills, isSecure);
      // One risky skill holds back the whole lot, harmless ones included. `unreviewed` alone
      // doesn't.
      isWaiting = reviews.some(({ verdict }) => verdict === 'caution' || verdict === 'dangerous');
      if (!isWaiting) return { success: true, ...(await this.copy(skills)), reviews };
      log('审查发现风险，等待用户确认');
      return { success: false, needConfirm: true, pendingToken: this.keep({ tmpDir, skills }), reviews };
    } catch (error) {
      console.warn('[agent-install-skill] 安装失败:', errorMessage(error));
      return notDone(error);
    } finally {
      // When waiting, the folder passes to `pending` and must stay; on success or failure it goes
      // here.
      if (!isWaiting) dropAside(tmpDir);
    }
  }

  /** Fills the folder. `part`: the one in it that is wanted. */
  private async bring(source: Source, tmpDir: string, folder: string): Promise<{ isSecure: boolean; part?: string }> {
    if (source?.type === 'brought') {
      await cp(this.options.brought, folder, { recursive: true });
      // Runs only after the copy has succeeded, so a failed copy leaves the brought skills where
      // they were.
      attempt('清理带来的技能', () => rmSync(this.options.brought, { recursive: true, maxRetries: 3 }));
      return { isSecure: true };
    }
    const { archive, ...rest } = await this.archiveOf(source, tmpDir);
    log('解压中...');
    await unpack(archive, folder);
    return rest;
  }

  private async archiveOf(
    request: Exclude<Source, { type: 'brought' }>,
    tmpDir: string,
  ): Promise<{ archive: string; isSecure: boolean; part?: string }> {
    const { type } = request ?? {};
    const source = String(request?.source ?? '').trim();
    // A repository page pasted as a plain link would download as HTML, so it is treated as a
    // repository.
    const isRepository = type === 'github' || (type === 'url' && REPOSITORY_PAGE.test(source));
    const archive = join(tmpDir, isRepository ? 'repo.zip' : 'download.zip');
    const download = async (url: string) => {
      // A query may hold a key.
      const { host, pathname } = new URL(url);
      log('下载:', host + pathname);
      return { archive, ...(await downloadFile(url, archive, this.options)) };
    };
    if (isRepository) {
      const { address, branch, part } = this.repositoryOf(source);
      const archiveAt = (name: string) => download(`${address}/archive/${name}.zip`);
      // A link may lead to a version as well as to a branch.
      const names = branch ? [`refs/heads/${branch}`, branch] : ['refs/heads/main', 'refs/heads/master', 'HEAD'];
      return { ...(await firstKnown(names, archiveAt)), part };
    }
    if (type === 'url') {
      if (!/^https?:\/\//.test(source)) throw new Error('链接必须以 http:// 或 https:// 开头');
      return download(source);
    }
    if (type !== 'file') throw new Error(`不支持的安装类型：${type}`);
    if (!existsSync(source)) throw new Error(`文件不存在：${source}`);
    // The user's file is unpacked from where it lies, so dropping the temporary folder doesn't
    // touch it.
    return { archive: source, isSecure: true };
  }

  private repositoryOf(source: string): { address: string; branch?: string; part?: string } {
    const [, owner, name, branch, path] =
      /github\.com\/([^/?#\s]+)\/([^/?#\s]+)(?:\/(?:tree|blob)\/([^/?#\s]+)([^?#\s]*))?/.exec(source) ?? [];
    const repository = name?.replace(/\.git$/, '');
    if (!owner || !repository) throw new Error(`无效的 GitHub 地址，格式应为：https://${GITHUB_HOST}/用户名/仓库名`);
    const address = `${this.options.github ?? `https://${GITHUB_HOST}`}/${owner}/${repository}`;
    // Decoded only after the match, so `C%23` becomes `C#` instead of ending at the `#`. A
    // trailing `.md` file or slash is cut to leave the folder.
    return { address, branch, part: path && decodeURIComponent(path).replace(/\/[^/]+\.md$|\/+$/i, '') };
  }

  private async review(skills: readonly FoundPackage[], isSecure: boolean): Promise<SkillReviewEntry[]> {
    const reviews: SkillReviewEntry[] = [];
    const utilityModel = this.options.utilityModel();
    for (const [index, skill] of skills.entries()) {
      const { verdict, reason } = await reviewSkillPackage(skill, utilityModel, this.options);
      log(`审查结果: ${skill.name} → ${verdict}${reason && `（${reason}）`}`);
      // Whoever has a model for it counts on the review.
      const isMissed = utilityModel !== null && verdict === 'unreviewed';
      const found = [
        this.harmOf(skills, index),
        isSecure ? null : PLAIN_HTTP,
        isMissed ? `安全审查没有做成（${reason}）` : null,
      ].filter((text) => text !== null);
      // The index is the skill's place in `skills`, and `confirm` looks it up in that same array,
      // so neither may be reordered or filtered in between. The concerns are folded in one by one.
      reviews.push(found.reduce(withCaution, { index, name: skill.name, verdict, reason }));
    }
    return reviews;
  }

  private harmOf(skills: readonly FoundPackage[], index: number): string | null {
    const { name } = skills[index]!;
    // Only earlier skills are compared, so of two twins the second gets the caution.
    if (skills.slice(0, index).some((skill) => skill.name === name))
      return '压缩包里有几个同名的技能，只会留下最后一个';
    try {
      return this.options.library.harmOf(name);
    } catch {
      // It can't be installed at all, which is told afterwards.
      return null;
    }
  }

  /** Copies what can be copied; the rest is told. */
  private async copy(skills: readonly FoundPackage[]): Promise<{ skills: string[]; skipped: string[] }> {
    const { library } = this.options;
    const installed: string[] = [];
    const skipped: string[] = [];
    let failure: unknown;
    for (const { name, skillDir } of skills) {
      try {
        // Tried apart from the copying so that a refused name is merely skipped and doesn't count
        // as `failure`.
        library.resolveUserSkillDir(name);
      } catch (error) {
        skipped.push(`${name}（${errorMessage(error)}）`);
        continue;
      }
      try {
        log('已安装:', name, '→', await library.install(name, skillDir));
        installed.push(name);
      } catch (error) {
        failure = error;
        skipped.push(`${name}（${inWords(errorMessage(error))}）`);
      }
    }
    // Nothing installed counts as failure. The last copying error is thrown if there was one,
    // otherwise the refused names are listed.
    if (installed.length === 0) throw failure ?? new Error(`技能名包含非法字符：${skipped.join('；')}`);
    return { skills: installed, skipped };
  }

  private keep(install: Omit<PendingInstall, 'expiresAt'>): string {
    const now = this.options.now();
    // Makes room first: at most four stay, and the new one is the fifth.
    this.prune(MAX_PENDING_SKILL_INSTALLS - 1);
    const token = `skill-install-${now}-${randomText(10)}`;
    this.pending.set(token, { ...install, expiresAt: now + PENDING_SKILL_INSTALL_TTL });
    return token;
  }

  /** Those out of time go first, then the oldest. */
  private prune(most = MAX_PENDING_SKILL_INSTALLS): void {
    const now = this.options.now();
    for (const [token, { expiresAt }] of this.pending) if (expiresAt <= now) this.drop(token);
    // With five waiting and four allowed, the first key goes. The keys are copied because `drop`
    // changes the map.
    for (const token of [...this.pending.keys()].slice(0, Math.max(0, this.pending.size - most))) this.drop(token);
  }

  private drop(token: string): void {
    dropAside(this.pending.get(token)!.tmpDir);
    this.pending.delete(token);
  }

  /** A token serves once, whatever comes of it. */
  private async confirm(answer: Extract<SkillInstallRequest, { type: 'confirm' }>): Promise<SkillInstallResult> {
    // Clears expired installs first, so their tokens aren't found below.
    this.prune();
    const install = this.pending.get(answer.pendingToken);
    if (!install) return { success: false, error: '确认已过期或无效，请重新发起安装' };
    // Removed before anything is awaited, so a second call with the same token finds nothing.
    // `drop` would delete the folder that is still to be copied from.
    this.pending.delete(answer.pendingToken);
    try {
      // Repeated indexes are merged, so `[1, 2, 1]` becomes `[1, 2]` and the count below stays
      // comparable.
      const selected = Array.isArray(answer.selected) ? [...new Set(answer.selected)] : [];
      if (selected.length === 0) throw new Error('没有勾选任何要安装的技能');
      // An index that isn't a whole number or has no skill adds nothing, which leaves the list
      // shorter than the selection and refuses all of it.
      const skills = selected.flatMap((index) => (Number.isInteger(index) && install.skills[index]) || []);
      if (skills.length < selected.length) throw new Error('选择内容无效，请重新发起安装');
      return { success: true, ...(await this.copy(skills)), confirmedAfterReview: true };
    } catch (error) {
      console.warn('[agent-install-skill] 确认安装失败:', errorMessage(error));
      return notDone(error);
    } finally {
      dropAside(install.tmpDir);
    }
  }
}

/**
 * `周报.tar.gz` becomes `周报`: endings are removed as long as they follow one another.
 */
const nameOfArchive = (path: unknown): string => basename(String(path)).replace(/(?:\.(?:zip|tar|gz|tgz))+$/i, '');

/** The first that the server has. */
async function firstKnown<T>(names: readonly string[], get: (name: string) => Promise<T>): Promise<T> {
  const [name = '', ...others] = names;
  return get(name).catch((error) => {
    // Only an HTTP status moves on to the next name. A timeout or a broken connection would hit
    // the others too, so it is thrown at once, as is the error of the last name.
    if (others.length === 0 || !/^HTTP \d/.test(errorMessage(error))) throw error;
    return firstKnown(others, get);
  });
}

/** A folder of the repository, which its archive holds in a single one. */
function partOf(folder: string, part: string): string {
  // In `repo-dev/技能/pdf` the first folder is named by the server, so it is read from disk rather
  // than worked out.
  const path = join(folder, readdirSync(folder)[0] ?? '', part);
  // `part` comes from the link and may contain `..`, so the joined path must still lie inside.
  if (!isPathInside(path, folder) || kindOf(path) !== 'folder')
    throw new Error(`仓库里没有这个文件夹：${part.slice(1)}`);
  return path;
}

/**
 * The first concern lifts a lower verdict to `caution` and replaces its reason; later ones are
 * appended. A `dangerous` verdict is kept and never lowered.
 */
function withCaution(entry: SkillReviewEntry, found: string): SkillReviewEntry {
  if (entry.verdict === 'caution' || entry.verdict === 'dangerous')
    return { ...entry, reason: `${entry.reason}；且${found}` };
  return { ...entry, verdict: 'caution', reason: found };
}
