import type { Call } from '../calls';
import { hasWord } from './fits';
import { type Fits, type Row, type Rows, row } from './row';
import { actionAsTask, behind, either, language, onAction, optionText, somewhereBehind, task, tasks } from './runs';
import { changesTables, deploysByName } from './tasks';
import { behindOption, last } from './written';

/** With a path, it is the one of a project's own environment. */
const forAll =
  (pattern: RegExp): Fits =>
  (call: Call) =>
    !/[\\/]/.test(call.program.text) && pattern.test(call.deed);

const installs = forAll(/^(?:install|add|tool)(?: |$)/);
const manages = forAll(/^(?:install|add|tool|upgrade|uninstall|remove|purge)(?: |$)/i);
const GLOBAL = hasWord(/^(?:-g|--global|--location=global|--system|--install-extension)$/);

const PACKAGES_FROM =
  /^(?:i|ci|install|add|up|update|upgrade|outdated|audit|publish|view|info|show|search|login|whoami|create|init|dlx|x|exec)(?= |$)/;
const FROM_REGISTRY =
  /^(?:install|add|get|update|upgrade|sync|fetch|search|download|publish|require|mod|pip|lock)(?= |$)/;
const FROM_SYSTEM = /^(?:install|update|upgrade|search|add|-S\w*)/;
const PUBLISHES = /^(?:publish|unpublish|deprecate|owner|access|dist-tag)(?: |$)/;
const fills = /^(?:i|ci|install|add|init|create)(?: |$)/;
const exec = either(optionText(/^(?:-c|--call=?)/), somewhereBehind());

/** What `make` gets so, nobody has read. */
const readsInput = ({ words }: Call): boolean =>
  / -\w*f ?(?:-|\/dev\/stdin)(?: |$)/.test(` ${words.map(({ text }) => text).join(' ')}`);

/** What a database is told, and what it gets as a file. */
const DROPS_DATA = /\b(?:drop|truncate)\s+\w|\bdelete\s+from\b|\bflush(?:all|db)\b|\bdrop(?:Database)?\(/i;
const changesData = ({ words, redirects, input }: Call): boolean =>
  redirects.some(({ sign }) => sign === '<') ||
  words.some(({ text }) => DROPS_DATA.test(text) || /^(?:-f|--file(?:=.*)?)$/.test(text)) ||
  DROPS_DATA.test(input?.text ?? '');

/** Whether the data of containers goes with them. */
const clearsVolumes = ({ words }: Call): boolean => {
  const names = (...some: string[]): boolean => words.some(({ text }) => some.includes(text));
  return names('prune') || (names('volume') && names('rm', 'remove')) || (names('down') && names('-v', '--volumes'));
};

const VALUED_BY_DOCKER =
  /^-[a-zA-Z]*[evpwuhlm]$|^--(?!(?:rm|detach|interactive|tty|init|privileged|read-only|quiet|publish-all|no-\S+|build|service-ports)$)[a-z-]+$/;
/** Behind the container, or the image, stands a program. */
const onContainer = onAction([/^(?:exec|run)$/, behind(VALUED_BY_DOCKER, 1)]);

/** Its words may name what a project does: it changes a database, or puts something where others use it. */
const WORKS: Row = { opens: 'along', red: changesTables, deploys: deploysByName };

/** What builds, tests and installs, and what projects keep their data in. */
export const PROJECT_ROWS: Rows = [
  row('npm', {
    ...{ opens: 'along', hasCommands: true, fetches: PACKAGES_FROM, fillsFolder: fills },
    runs: onAction([/^(?:exec|x)$/, exec], [/^(?:run|run-script)$/, task]),
    red: [GLOBAL, PUBLISHES],
  }),
  // They also run a task by its name alone.
  row('pnpm yarn', {
    ...{ opens: 'along', hasCommands: true, fetches: [PACKAGES_FROM, /^$/], fillsFolder: fills },
    runs: either(onAction([/^(?:exec|x|dlx)$/, exec], [/^run$/, task]), actionAsTask),
    red: [GLOBAL, PUBLISHES, /^(?:global|npm (?:publish|tag))(?: |$)/],
  }),
  row('bun', {
    ...{ opens: 'along', hasCommands: true, hasLanguage: true, fetches: PACKAGES_FROM, fillsFolder: fills },
    runs: either(onAction([/^x$/, exec], [/^run$/, task]), language(/^(?:-[ep]|--(?:eval|print)=?)/)),
    red: [GLOBAL, /^publish(?: |$)/],
  }),
  row('npx bunx pnpx', { opens: 'along', fetches: true, runs: exec }),
  row('uvx', { opens: 'along', fetches: true, runs: somewhereBehind() }),
  row('pipx', { opens: 'along', runs: onAction([/^run$/, somewhereBehind()]), red: installs, fetches: FROM_REGISTRY }),
  row('uv', {
    opens: 'along',
    writes: (given, words) => (given[0]?.text === 'venv' ? last(given.slice(1), words) : []),
    runs: onAction([/^run$/, somewhereBehind()]),
    red: [installs, GLOBAL, /^publish(?: |$)/],
    fetches: FROM_REGISTRY,
  }),
  row('pip', { opens: 'along', red: installs, fetches: FROM_REGISTRY }),
  row('cargo go', {
    ...{ opens: 'along', hasCommands: true, fetches: FROM_REGISTRY },
    runs: onAction([/^run$/, task]),
    red: [installs, /^publish(?: |$)/],
  }),
  row('gem', { opens: 'along', hasCommands: true, red: [installs, /^push(?: |$)/], fetches: FROM_REGISTRY }),
  row('bundle bundler', { opens: 'along', runs: onAction([/^exec$/, somewhereBehind()]), fetches: FROM_REGISTRY }),
  row('composer', {
    opens: 'along',
    runs: either(onAction([/^run(?:-script)?$/, task]), actionAsTask),
    red: [GLOBAL, /^global(?: |$)/],
    fetches: FROM_REGISTRY,
  }),
  row('rustup', { opens: 'along', red: /^(?:update|default|toolchain)(?: |$)/ }),
  row('corepack', { opens: 'along', red: /^enable/ }),
  row('sdk mas flatpak', { opens: 'along', red: installs }),
  row('flit vsce ovsx lerna changeset', { opens: 'along', red: /^publish(?: |$)/ }),
  row('twine', { opens: 'along', red: /^upload(?: |$)/, fetches: true }),
  row('semantic-release', { opens: 'along', red: true }),
  row('cpan luarocks', { opens: 'along', fetches: FROM_REGISTRY }),

  row('brew port apt apt-get dnf yum apk zypper choco winget scoop snap', {
    opens: 'along',
    hasCommands: true,
    red: manages,
    fetches: FROM_SYSTEM,
  }),
  row('pacman', { opens: 'along', red: /^-S/, fetches: FROM_SYSTEM }),
  row('dpkg rpm', { opens: 'along', red: hasWord(/^(?:-\w*[iUer]|--install|--remove|--purge)$/) }),
  row('msiexec installer', { opens: 'along', red: true }),

  // What runs the tasks of a project by their names.
  row('make', {
    opens: 'along',
    fillsFolder: true,
    runs: tasks,
    red: [changesTables, readsInput],
  }),
  row('just task ninja rake mix nx turbo', { ...WORKS, runs: tasks }),
  row('gradle gradlew mvn', { ...WORKS, runs: tasks, red: [changesTables, /(?:^| )publish(?: |$)/] }),
  row('rails', { ...WORKS, login: /^credentials:(?:show|edit)/ }),
  row('dotnet', { ...WORKS, red: [changesTables, GLOBAL] }),
  row('virtualenv venv', { opens: 'along', writes: last }),
  row('gcc g++ cc c++ clang clang++ ld', { opens: 'along', writes: behindOption(/^-o$/) }),
  row('code', { opens: 'along', red: GLOBAL }),
  row(
    'tsc vitest jest mocha eslint prettier biome stylelint playwright pytest ruff black isort mypy flake8 pylint rustc gofmt javac ' +
      'rspec rubocop phpunit pre-commit coverage ctest cypress lighthouse act ngrok',
    { opens: 'along' },
  ),
  row(
    'vite next webpack rollup esbuild tox nox cmake meson sbt msbuild swift swiftc xcodebuild pod flutter dart adb uvicorn gunicorn ' +
      'bazel packer minikube kind storybook electron electron-builder tauri kotlinc scalac ghc cabal stack zig streamlit jupyter hugo ' +
      'jekyll mkdocs sphinx-build flask alembic django-admin',
    WORKS,
  ),

  row('sqlite3 duckdb psql mysql mariadb redis-cli mongosh mongo sqlcmd', { opens: 'given', red: changesData }),
  row('mongorestore pg_restore', { opens: 'given', red: hasWord(/^(?:--drop|--clean|-[a-zA-Z]*c)$/) }),
  row('dropdb dropuser', { opens: 'names', red: true }),

  row('docker podman', {
    opens: ({ deed }) =>
      /^(?:build|ps|images|logs|start|stop|restart|pull|inspect|network|volume|info|version)\b/.test(deed)
        ? 'along'
        : 'given',
    hasCommands: true,
    isElsewhere: true,
    runs: either(onContainer, onAction([/^compose$/, onContainer])),
    red: [clearsVolumes, /^(?:rm|rmi|push|system reset|stack deploy)(?: |$)/],
    login: /^compose (?:.* )?config/,
    fetches: /^(?:pull|push|login|search|run|build|compose (?:up|pull|build))(?= |$)/,
  }),
  row('docker-compose', {
    ...{ opens: 'along', isElsewhere: true, runs: onContainer, red: clearsVolumes },
    login: /(?:^| )config/,
  }),
];
