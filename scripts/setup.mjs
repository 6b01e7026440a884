import { spawnSync } from 'node:child_process';
import { existsSync, lstatSync, readdirSync, readFileSync, statSync, utimesSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';

export const root = join(import.meta.dirname, '..');

/** Runs a program in the project folder and ends the script with its exit code when it fails. */
export function run(program, args, options = {}) {
  const { status, error } = spawnSync(program, args, { cwd: root, stdio: 'inherit', ...options });
  if (error) console.error(`${program}: ${error.message}`);
  if (status !== 0) process.exit(status ?? 1);
}

/** Whether all that the lock file asks for is there. Packages for other systems are optional. */
function arePackagesInstalled() {
  const packagesOf = (file) => (existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')).packages : {});
  const installed = packagesOf(join(root, 'node_modules/.package-lock.json'));
  return Object.entries(packagesOf(join(root, 'package-lock.json'))).every(
    ([path, { version, optional }]) => !path || optional || installed[path]?.version === version,
  );
}

export function installPackages() {
  if (arePackagesInstalled()) return;
  if (lstatSync(join(root, 'node_modules'), { throwIfNoEntry: false })?.isSymbolicLink()) {
    // npm would empty the folder of the other working copy.
    console.error('node_modules 是指向别处的链接，里面的依赖包和这里的 package-lock.json 不一致。');
    process.exit(1);
  }
  console.log('正在安装依赖包…');
  // On Windows npm is a script, which only a shell runs.
  run('npm ci', [], { shell: true });
}

const onPath = (name) => (process.env.PATH ?? '').split(delimiter).some((folder) => existsSync(join(folder, name)));
// Those that the application looks for, too.
const LINUX_BROWSERS = [
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
  'microsoft-edge',
  'brave-browser',
];

/** The application and its tests run in an installed Chromium-family browser. */
export function installBrowser() {
  if (process.env.LORWEN_BROWSER || process.platform !== 'linux' || LINUX_BROWSERS.some(onPath)) return;
  if (process.getuid() === 0 && onPath('apt-get')) {
    console.log('没有找到浏览器，正在安装 Chromium…');
    run('apt-get', ['update', '-qq']);
    run('apt-get', ['install', '-y', '-qq', 'chromium', 'chromium-l10n', 'fonts-noto-cjk', 'fonts-noto-color-emoji'], {
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    });
    return;
  }
  console.error('没有找到浏览器。请先安装 Chromium（例如：sudo apt install chromium），再运行一次。');
  process.exit(1);
}

const BUILD_MARK = join(root, 'dist/.built');

/** Whether nothing has changed since the last build. A folder changes with the names in it. */
function isBuilt() {
  const built = statSync(BUILD_MARK, { throwIfNoEntry: false })?.mtimeMs ?? 0;
  const inside = (folder) => readdirSync(join(root, folder), { recursive: true }).map((name) => join(folder, name));
  const sources = ['src', 'assets', 'scripts'].flatMap((folder) => [folder, ...inside(folder)]);
  return [...sources, 'package.json', 'package-lock.json', 'electron-builder.js'].every(
    (path) => statSync(join(root, path)).mtimeMs < built,
  );
}

export function build() {
  if (isBuilt()) return;
  // What is saved while it runs may not be in it.
  const begun = new Date();
  run(process.execPath, ['scripts/build.mjs']);
  writeFileSync(BUILD_MARK, '');
  utimesSync(BUILD_MARK, begun, begun);
}
