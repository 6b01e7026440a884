import { existsSync } from 'node:fs';
import { join } from 'node:path';

export const MANAGERS = ['npm', 'yarn', 'pnpm', 'pip', 'go'] as const;
export type Manager = (typeof MANAGERS)[number];
export const ACTIONS = ['install', 'uninstall', 'update', 'list', 'outdated'] as const;
export type Action = (typeof ACTIONS)[number];

/** By the files that a project holds; lock files tell more than manifests. */
const DETECTION: readonly (readonly [string, Manager])[] = [
  ['pnpm-lock.yaml', 'pnpm'],
  ['yarn.lock', 'yarn'],
  ['package-lock.json', 'npm'],
  ['Pipfile.lock', 'pip'],
  ['requirements.txt', 'pip'],
  ['go.sum', 'go'],
  ['package.json', 'npm'],
  ['pyproject.toml', 'pip'],
  ['setup.py', 'pip'],
  ['go.mod', 'go'],
];

export const detectManager = (folder: string): Manager | null =>
  DETECTION.find(([name]) => existsSync(join(folder, name)))?.[1] ?? null;

/** Everything else that says something of packages is found by `detectManager`. */
export const detectFiles = (folder: string): string[] => (existsSync(join(folder, 'Pipfile')) ? ['Pipfile'] : []);

const COMMANDS: Record<Manager, Record<Action, (packages: string[], dev: boolean) => string[]>> = {
  npm: nodeCommands(['install', 'install'], 'uninstall', 'update', '--save-dev', ['ls', '--depth=0']),
  yarn: nodeCommands(['install', 'add'], 'remove', 'upgrade', '--dev', ['list', '--depth=0']),
  pnpm: nodeCommands(['install', 'add'], 'remove', 'update', '--save-dev', ['ls', '--depth=0']),
  pip: {
    install: (packages) => ['install', ...(packages.length > 0 ? packages.map(forPip) : ['-r', 'requirements.txt'])],
    uninstall: (packages) => ['uninstall', '-y', ...packages.map(withoutVersion)],
    update: (packages) => ['install', '--upgrade', ...packages.map(forPip)],
    list: () => ['list'],
    outdated: () => ['list', '--outdated'],
  },
  go: {
    install: (packages) => (packages.length > 0 ? ['get', ...packages] : ['mod', 'download']),
    uninstall: (packages) => ['get', ...packages.map((name) => `${withoutVersion(name)}@none`)],
    update: (packages) => ['get', '-u', ...(packages.length > 0 ? packages : ['./...'])],
    list: () => ['list', '-m', 'all'],
    outdated: () => ['list', '-m', '-u', 'all'],
  },
};

/** "lodash" for "lodash@4". */
export const withoutVersion = (name: string): string => name.replace(/(?<=.)@.*$/, '');

/** Behind "@" pip expects an address. */
function forPip(name: string): string {
  return name.replace('@', '==');
}

function nodeCommands(
  [all, some]: [string, string],
  uninstall: string,
  update: string,
  devFlag: string,
  list: string[],
): (typeof COMMANDS)[Manager] {
  return {
    install: (packages, dev) => (packages.length > 0 ? [some, ...(dev ? [devFlag] : []), ...packages] : [all]),
    // With a version, npm ends well and removes nothing.
    uninstall: (packages) => [uninstall, ...packages.map(withoutVersion)],
    update: (packages) => [update, ...packages],
    list: () => list,
    outdated: () => ['outdated'],
  };
}

export const buildCommand = (manager: Manager, action: Action, packages: string[], dev: boolean): string[] =>
  COMMANDS[manager][action](packages, dev);

const PACKAGE_NAME = /^[A-Za-z0-9@][A-Za-z0-9@._/+^~:*[\]-]*$/;
/** pip's versions: "requests==2.31.0", "django>=4.2,<5". */
const PIP_VERSIONS = /(?<=^[\w.-]+(?:\[[\w.,-]+\])?)(?:[=~!<>]=|[<>])[\w.*+!-]+(?:,(?:[=~!<>]=|[<>])[\w.*+!-]+)*$/;
const NODE_NAME = /^(?:@[\w.-]+\/)?\w[\w.-]*(?:@[\w.+^~*-]+)?$/;
/** What a registry knows. Anything else would fetch code from an address that nobody was shown. */
const REGISTRY_NAMES: Record<Manager, RegExp> = {
  npm: NODE_NAME,
  yarn: NODE_NAME,
  pnpm: NODE_NAME,
  pip: /^\w[\w.-]*(?:\[[\w.-]+\])?(?:@\d[\w.+!-]*)?$/,
  go: /^\w[\w.~-]*(?:\/\w[\w.~-]*)*(?:@[\w.+-]+)?$/,
};
/** A file of the project that its manager would unpack and run; a version or extras may follow. */
const ARCHIVE = /\.(?:tar(?:\.\w+)?|t[bglx]z|zip|whl)(?=$|[@[])/i;

export interface Refusal {
  error: string;
  hint: string;
}

/** The first bad name decides. */
export function refusalOfPackages(packages: readonly unknown[], manager: Manager | null): Refusal | null {
  for (const given of packages) {
    const name = manager === 'pip' && typeof given === 'string' ? given.replace(PIP_VERSIONS, '') : given;
    if (typeof name !== 'string' || !PACKAGE_NAME.test(name))
      return {
        error: `非法包名: ${JSON.stringify(name)}`,
        hint: '包名须以字母/数字/@ 开头，只能包含字母、数字、@ . _ / + ^ ~ : * [ ] -',
      };
    const isKnown = manager ? REGISTRY_NAMES[manager].test(name) : !/:\/\/|^git\+/.test(name);
    if (!isKnown || ARCHIVE.test(String(given)))
      return {
        error: `已拒绝 URL 型安装源: ${name}`,
        hint: 'package_install 只允许安装官方源包名（可带版本号）。git/URL 型源安装即执行任意代码；确需要请让用户在终端自行执行（走 bash 高危确认）',
      };
  }
  return null;
}
