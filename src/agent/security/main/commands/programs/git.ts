import type { Call } from '../calls';
import { placeOfAction } from './options';

const LOSES = new Set(
  (
    'push send-pack http-push send-email rebase reset clean restore rm filter-branch filter-repo update-ref prune read-tree ' +
    'checkout-index'
  ).split(' '),
);
const THROWS_AWAY = /^(?:stash (?:drop|clear)|reflog (?:expire|delete))$/;
const THROWS_AWAY_BY_FORCE = /^(?:switch |branch |checkout |(?:worktree remove|submodule (?:update|deinit))$)/;
const FORCES = /^(?:--force|--discard-changes|-(?=[a-z]*[BDMCf])[a-zA-Z]+)$/;
const REBASES = /^(?:-[a-z]*r|--rebase(?:=(?!false$).*)?)$/;

/** Whether git throws something away, sends it to others, or will start programs that it didn't. */
export function isRedGitCall(call: Call): boolean {
  const all = call.words.map(({ text }) => text);
  const at = placeOfAction(all);
  const action = all[at] ?? '';
  const words = all.slice(at + 1);
  const deed = `${action} ${words.find((word) => !word.startsWith('-'))}`;
  return (
    // A name that the line itself gives to another command.
    all.slice(0, at).some((word) => /^alias\./i.test(word)) ||
    LOSES.has(action) ||
    THROWS_AWAY.test(deed) ||
    (THROWS_AWAY_BY_FORCE.test(deed) && words.some((word) => FORCES.test(word))) ||
    (/^(?:subtree|lfs|svn)$/.test(action) && words.some((word) => /^(?:push|dcommit)$/.test(word))) ||
    (action === 'pull' && words.some((word) => REBASES.test(word))) ||
    (action === 'gc' && words.some((word) => word.startsWith('--prune='))) ||
    (action === 'config' && (changesUserSettings(words) || setsProgram(words))) ||
    (action === 'tag' && words.some((word) => /^(?:-[df]|--delete|--force)$/.test(word))) ||
    (action === 'checkout' && checksOutPaths(words))
  );
}

/** Settings that name a program, or a file that may. */
const PROGRAM_SETTING =
  /^(?:core\.(?:hookspath|fsmonitor|pager|editor|sshcommand|gitproxy|askpass)|(?:alias|filter|pager)\..+|diff\.(?:external|.+\.(?:command|textconv))|merge\..+\.driver|credential\.(?:.+\.)?helper|gpg\.(?:.+\.)?program|sequence\.editor|include(?:if\..+)?\.path)$/i;

/** Whether git will start a program from now on that it didn't. */
function setsProgram(words: readonly string[]): boolean {
  const [key = '', value] = words.filter((word) => !word.startsWith('-') && word !== 'set');
  return value !== undefined && PROGRAM_SETTING.test(key);
}

/** Whether `git config` writes a file outside the repository. */
function changesUserSettings(words: readonly string[]): boolean {
  const isForAll = words.some((word) => /^--(?:global|system)$/.test(word));
  const changes = words.some((word) =>
    /^(?:-e|--(?:add|edit|unset|replace-all|remove-section|rename-section).*)$/.test(word),
  );
  const reads = words.some((word) => /^(?:-l|--list|--get.*|get|list)$/.test(word));
  return isForAll && (changes || (!reads && words.filter((word) => !word.startsWith('-')).length > 1));
}

/** Files lose their changes; branches don't. Names such as Makefile and README are files. */
function checksOutPaths(words: readonly string[]): boolean {
  const names = words.filter((word) => !word.startsWith('-'));
  if (words.some((word) => /^(?:-[bBt]|--(?:orphan|track|detach))$/.test(word))) return false;
  return (
    names.length > 1 ||
    words.some((word) => /^(?:--|-q?[fp]|--(?:force|ours|theirs|patch|pathspec-from-file.*))$/.test(word)) ||
    names.some((name) => name !== 'HEAD' && /[.*:]|\/$|^[A-Z][A-Za-z]+$/.test(name))
  );
}
