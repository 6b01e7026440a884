import { devNull } from 'node:os';

export type Setting = readonly [key: string, value: string];

/** Without them a repository has programs of its own started by commands that only look at files. */
export const NO_PROGRAMS: readonly Setting[] = [
  ['core.fsmonitor', 'false'],
  ['core.hooksPath', devNull],
  // Else files whose time alone has changed count as changed. Git writes the new times into its index, and nothing else.
  ['diff.autoRefreshIndex', 'true'],
  // Whoever wants to see more of submodules has git run anew in each, as its own settings say.
  ['diff.submodule', 'short'],
];

export const READING: readonly Setting[] = [
  ...NO_PROGRAMS,
  ['log.showSignature', 'false'],
  ['safe.bareRepository', 'explicit'],
  // Names of files are told from the top.
  ['diff.relative', 'false'],
  // Nobody has looked for links in submodules, which a search would follow.
  ['submodule.recurse', 'false'],
];

/** Makes git read without fetching or asking anything, and without a change to any file of the user's. Its settings win over those of all files. */
export function gitEnvironment(settings: readonly Setting[]): NodeJS.ProcessEnv {
  return {
    GIT_OPTIONAL_LOCKS: '0',
    GIT_NO_LAZY_FETCH: '1',
    GIT_ALLOW_PROTOCOL: 'none',
    GIT_TERMINAL_PROMPT: '0',
    GIT_CONFIG_COUNT: String(settings.length),
    ...Object.fromEntries(
      settings.flatMap(([key, value], at) => [
        [`GIT_CONFIG_KEY_${at}`, key],
        [`GIT_CONFIG_VALUE_${at}`, value],
      ]),
    ),
  };
}
