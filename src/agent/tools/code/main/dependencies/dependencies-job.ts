/*
 * Reads a project's package.json and answers one question about its dependencies. The constructor
 * of Project loads the manifest and throws if it is missing, unreadable or protected, so a report
 * only ever sees a loaded project. REPORTS then picks the function for the action; "unused" and
 * "missing" compare the manifest with the imports found in the code, while the others look at the
 * manifest and at what is installed. Files are reached under the guard of the search root.
 */
import { existsSync, readFileSync } from 'node:fs';
import { isBuiltin } from 'node:module';
import { dirname, join } from 'node:path';
import { recordOf } from '../../../../../base/data/shared/objects';
import { readJsonFile } from '../../../../../base/files/main/json-file';
import { safeRead } from '../../../../../base/files/main/text-file';
import { PathGuard } from '../../../../security/main/path-guard';
import { denialCheck, type SearchRoot } from '../../../files/main/walk';
import { packageOf } from '../../../shared/package-of';
import { type SourceFile, sourceFiles } from '../source-files';
import { importsIn } from './imports';

export const ANALYSES = ['tree', 'unused', 'missing', 'outdated', 'summary'] as const;
/**
 * "outdated" is left out because REPORTS has no entry for it; a caller has to map it to another
 * action first.
 */
export type Analysis = Exclude<(typeof ANALYSES)[number], 'outdated'>;

export interface DependencyRequest {
  root: SearchRoot;
  /** As the argument names it. */
  path: string;
  action: Analysis;
  includeDev: boolean;
}

/** Components hold code, too. */
const CODE = /\.(?:[cm]?[jt]sx?|vue|svelte|astro)$/i;

/** Paths, "node:fs" and names that only the project's own tools know are none. */
const PACKAGE_NAME = /^(?!~$)(?:@[\w.~-]+\/)?[\w~-][\w.~-]*$/;

class Project {
  readonly folder: string;
  readonly name: string;
  readonly version: unknown;
  readonly production: Map<string, string>;
  readonly dev: Map<string, string>;
  /** What is asked about. */
  readonly all: Map<string, string>;
  private readonly guard: PathGuard;

  constructor({ root, path, includeDev }: DependencyRequest) {
    this.guard = new PathGuard(root.guard);
    // An error shows how a file begins that isn't understood, and this one can be a link to any.
    const file = this.guard.assert(join(root.folder, 'package.json'), 'read');
    // Checks the path that the guard returned, before anything is read, as an error could quote
    // the file's beginning.
    if (denialCheck(root)(file)) throw new Error(`package.json 是一个链接，它指向的文件受保护: ${path}`);
    const read = readJsonFile(file);
    if (read.state === 'missing') throw new Error(`package.json 不存在: ${path}`);
    if (read.state !== 'there') throw new Error(read.reason);
    const manifest = recordOf(read.value);
    this.name = String(manifest.name ?? '');
    this.version = manifest.version;
    this.production = versionsOf(manifest.dependencies);
    this.dev = versionsOf(manifest.devDependencies);
    // With includeDev off, the dev dependencies are missing here but stay in "dev", where the
    // summary and the search for missing packages still find them.
    this.all = new Map([...this.production, ...(includeDev ? this.dev : [])]);
    this.folder = root.folder;
  }

  typeOf(name: string): 'production' | 'dev' {
    // Production is asked first, so a package listed in both groups counts as production.
    return this.production.has(name) ? 'production' : 'dev';
  }

  codeFiles(): Generator<SourceFile> {
    // Hidden folders, installed packages and built output aren't the project's own code; their
    // imports would distort both comparisons.
    const passesOver = (name: string): boolean => name.startsWith('.') || name === 'node_modules' || name === 'dist';
    return sourceFiles(this.folder, { guard: this.guard, extensions: CODE, passesOver });
  }

  /** What an installed package depends on itself. */
  dependenciesOf(name: string): string[] {
    // The name becomes part of a path. One like "../x" doesn't match the pattern and is treated as
    // having no dependencies.
    if (!PACKAGE_NAME.test(name)) return [];
    // Climbs from the project to the root of the file system, as Node does when it resolves a
    // package, so packages hoisted to a parent folder are found.
    for (let folder = this.folder; ; folder = dirname(folder)) {
      const file = join(folder, 'node_modules', name, 'package.json');
      if (existsSync(file)) {
        // The nearest installed copy decides: if it may not be read or can't be parsed, the list
        // is empty and the search doesn't climb further.
        const read = this.guard.check(file, 'read').allowed ? readJsonFile(file) : null;
        return read?.state === 'there' ? [...versionsOf(recordOf(read.value).dependencies).keys()] : [];
      }
      // The root is its own parent, which ends the loop.
      if (dirname(folder) === folder) return [];
    }
  }
}

const versionsOf = (value: unknown): Map<string, string> =>
  new Map(Object.entries(recordOf(value)).map(([name, version]) => [name, String(version ?? '')]));

/** A job. */
export const analyzeDependencies = (request: DependencyRequest): object => ({
  success: true,
  ...REPORTS[request.action](new Project(request), request.includeDev),
});

const REPORTS: Record<Analysis, (project: Project, includeDev: boolean) => object> = {
  summary(project, includeDev) {
    const { folder, name, version, production, dev, all } = project;
    const listed = (versions: Map<string, string>, type: string) =>
      [...versions].map(([name, version]) => ({ name, version, type }));
    // total_dev_deps counts the dev dependencies even when includeDev is off; total_all and
    // version_format follow the flag.
    return {
      name: name || undefined,
      version,
      total_deps: production.size,
      total_dev_deps: dev.size,
      total_all: all.size,
      lock_files: ['package-lock.json', 'yarn.lock', 'pnpm-lock.yaml'].filter((name) => existsSync(join(folder, name))),
      has_node_modules: existsSync(join(folder, 'node_modules')),
      version_format: countFormats([...all.values()]),
      dependencies: listed(production, 'production'),
      dev_dependencies: includeDev ? listed(dev, 'dev') : [],
      message: `项目 ${name || '(未命名)'}: ${production.size} 个生产依赖, ${dev.size} 个开发依赖`,
    };
  },
  tree(project) {
    // One level deep: each direct dependency with the names its installed package lists. The total
    // counts only the direct ones.
    const tree = [...project.all].map(([name, version]) => [
      name,
      { version, dependencies: project.dependenciesOf(name) },
    ]);
    return { tree: Object.fromEntries(tree), total: tree.length, message: `依赖树: ${tree.length} 个直接依赖` };
  },
  unused(project) {
    // Starts with every dependency asked about and strikes out what the code imports; what is left
    // counts as unused.
    const left = new Set(project.all.keys());
    for (const { path } of project.codeFiles()) {
      // Once nothing is left, the remaining files needn't be read.
      if (left.size === 0) break;
      // Specifiers are reduced to their package and compared in lower case, so a difference in
      // case alone doesn't make a package look unused.
      const imported = new Set(importsIn(safeRead(path)).map((specifier) => packageOf(specifier).toLowerCase()));
      for (const name of left) if (imported.has(name.toLowerCase())) left.delete(name);
    }
    const unused = [...left].map((name) => ({ name, version: project.all.get(name), type: project.typeOf(name) }));
    const { length: count } = unused;
    return { unused, count, message: count > 0 ? `发现 ${count} 个疑似未使用的依赖` : '所有依赖都在代码中使用' };
  },
  missing(project) {
    const used = new Map<string, string[]>();
    for (const { path, below } of project.codeFiles()) {
      for (const specifier of importsIn(readFileSync(path, 'utf8'))) {
        const name = packageOf(specifier);
        // Passes over relative paths, Node's own modules and declared packages. Dev dependencies
        // count as declared whether or not includeDev is set.
        if (!PACKAGE_NAME.test(name) || isBuiltin(name) || project.production.get(name) || project.dev.get(name))
          continue;
        used.set(name, [...(used.get(name) ?? []), below]);
      }
    }
    const missing = [...used].map(([name, used_in]) => ({ name, used_in, suggestion: `npm install ${name}` }));
    const { length: count } = missing;
    return { missing, count, message: count > 0 ? `发现 ${count} 个疑似缺失的依赖` : '所有依赖都已正确安装' };
  },
};

function countFormats(versions: readonly string[]): object {
  const counts = { exact: 0, caret: 0, tilde: 0, range: 0, other: 0 };
  for (const version of versions) {
    // The first match wins: "1.2.3" is exact, "^1 || ^2" is caret because its beginning is tested
    // before "||", ">=1 <2" is a range, and "*" or "1.2.3-beta" is other.
    if (/^\d+\.\d+\.\d+$/.test(version)) counts.exact++;
    else if (version.startsWith('^')) counts.caret++;
    else if (version.startsWith('~')) counts.tilde++;
    else if (/\|\||[<>]/.test(version)) counts.range++;
    else counts.other++;
  }
  return counts;
}
