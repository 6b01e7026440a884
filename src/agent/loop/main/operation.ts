import { relative, sep } from 'node:path';
import type { JsonRecord } from '../../../base/data/shared/objects';
import { trimmed } from '../../../base/data/shared/text';
import { isPathInside, meantPath } from '../../../base/files/main/paths';
import type { Risk, RuleCategory, ToolCategory } from '../../../shell/bridge/shared/types';
import { containsCredential } from '../../../shell/log/shared/credentials';
import type { SessionGrants } from '../../../shell/store/shared/records';
import type { Refusal } from '../../security/main/commands/command-refusal';
import type { CommandFindings, Findings } from '../../security/main/commands/judge-command';
import type { RuleAnswer } from '../../security/main/file-rights';
import { fileRefusal, hostRefusal } from '../../security/main/rules/refusals';
import type { TargetPath } from '../../security/main/target-path';
import { CRITICAL_PATTERNS } from '../../security/shared/core-files';
import type { FileOperation } from '../../security/shared/path-denials';
import { getToolMeta } from '../../security/shared/tool-meta';

/** What happens with a call before it runs. */
export interface Verdict {
  action: 'run' | 'ask' | 'refuse';
  /** As the card and the audit ledger name it. */
  category: ToolCategory | 'critical_write' | `mcp:${string}`;
  risk: Risk;
  /** Why the user is asked; of a refusal, what the model reads. */
  reason: string;
  /** What the ledger gets for a refusal. */
  audit?: Refusal['audit'];
  /** Who would get what the call sends, where that is the question. */
  sendsTo?: readonly string[];
}

/** What takes a while to find out about a call. */
export interface FoundOut {
  /** About the line that it gives to a shell. */
  command: CommandFindings | null;
  /** About files that it doesn't name as its targets: what lies in a folder that goes as a whole, or what a server is told. */
  files: Findings;
}

export const NOTHING_FOUND: FoundOut = { command: null, files: { refusal: null, hides: false, answers: [] } };

/** What a verdict depends on besides the call. */
export interface OperationState {
  /** Its real path. */
  workDir: string;
  /** What the call touches. */
  targets: readonly TargetPath[];
  /** Why a path is out of bounds for every tool. */
  refusalOfPath(target: TargetPath): Refusal | null;
  ruleFor(category: RuleCategory, target: string, operation?: FileOperation): RuleAnswer | null;
  found: FoundOut;
  /** Whether the call shows what programs sign in with. */
  showsSecrets(): boolean;
  /** What the user allows without being asked. */
  grants: SessionGrants;
  /** Whether the user has agreed in this task that it gets something. */
  mayReceive(host: string): boolean;
  requireConfirmWrite: boolean;
  requireConfirmExec: boolean;
  /** Nobody is there to answer. */
  headless: boolean;
}

/** The one rule that a grant for the conversation lifts. */
const DOCUMENTS_RULE = 'preset-file-docs-write-ask';

const ALWAYS_ASKED: ReadonlySet<string> = new Set(['create_skill', 'package_install', 'claude_code', 'mcp_manage']);
/** What else a browser does is asked for each time. */
const BROWSER_LOOKS: ReadonlySet<string> = new Set(['navigate', 'state', 'scroll', 'screenshot', 'close']);
const BROWSER_ACTS: ReadonlySet<string> = new Set(['click', 'type', 'select', 'press_key']);

/** What a call gives to a shell, or types into one that is open. */
export function lineOf(tool: string, { action, command, input }: JsonRecord): string | null {
  const line = tool.toLowerCase() === 'terminal' && trimmed(action) === 'write' ? input : command;
  return typeof line === 'string' ? line.replace(/\r\n?/g, '\n') : null;
}

class Call {
  readonly name: string;
  readonly category: ToolCategory | null;
  readonly risk: Risk;
  readonly reason: string;
  readonly action: string;
  /** The line that a shell gets, null for other calls. */
  readonly line: string | null;
  /** What is known of it. */
  readonly command: CommandFindings | null;
  /** What the rules for addresses judge, "" for calls without one. */
  readonly address: string;

  constructor(
    readonly tool: string,
    readonly args: JsonRecord,
    readonly state: OperationState,
  ) {
    const meta = getToolMeta(tool);
    this.name = tool.toLowerCase();
    this.category = meta?.category ?? null;
    this.risk = meta?.risk ?? 'medium';
    this.reason = meta?.reason ?? '这个操作不在已知的工具里，请确认它要做什么';
    this.action = trimmed(args.action);
    const isShell = ['bash', 'command', 'terminal'].includes(this.name);
    this.line = isShell ? lineOf(tool, args) : null;
    this.command = this.line === null ? null : state.found.command;
    // A search goes to services of its own: only the rule for all addresses says something about it.
    this.address =
      this.name === 'web_search' ? '*' : ['network', 'browser'].includes(this.category ?? '') ? trimmed(args.url) : '';
  }

  run(): Verdict {
    return { action: 'run', category: this.category ?? 'read', risk: this.risk, reason: this.reason };
  }

  ask(change: Partial<Verdict> = {}): Verdict {
    return { action: 'ask', category: this.category ?? 'external', risk: this.risk, reason: this.reason, ...change };
  }

  refuse({ reason, audit }: Refusal): Verdict {
    return { ...this.run(), action: 'refuse', reason, audit };
  }

  /** The files that rules and zones judge: those of a whole folder go with it. */
  get targets(): TargetPath[] {
    return this.state.targets.filter((target) => !target.withFolder);
  }

  /** What it changes, also by a word of its command. */
  get changed(): readonly TargetPath[] {
    const { category, command, state } = this;
    if (command) return command.changed;
    const touched = category === 'write' || category === 'delete' ? state.targets : [];
    return touched.filter(({ operation }) => operation !== 'read');
  }

  /** The other computers that get a body or a file from it; "?" for one that can't be told. */
  get sendsTo(): readonly string[] {
    const { name, args, address, command } = this;
    if (name !== 'http_request') return command?.sendsTo ?? [];
    const onlyAsks = /^(?:get|head)?$/i.test(trimmed(args.method));
    return onlyAsks ? [] : [URL.canParse(address) ? new URL(address).hostname : '?'];
  }

  get rules(): (RuleAnswer | null)[] {
    const { address, command, state } = this;
    return [
      ...this.targets.flatMap((target) =>
        operationsOn(target).map((operation) => state.ruleFor('file', target.path, operation)),
      ),
      ...state.found.files.answers,
      ...(command?.answers ?? []),
      ...(address ? [state.ruleFor('network', address)] : []),
    ];
  }
}

/** What is moved is read where it was. */
const operationsOn = ({ operation, movedTo }: TargetPath): FileOperation[] =>
  movedTo === undefined ? [operation] : [operation, 'read'];

/** The first row that has an answer decides. */
const ROWS: readonly ((call: Call) => Verdict | null)[] = [
  refuseTwoPaths,
  refuseByZoneOrRule,
  askAlways,
  askBySecretOrRule,
  runReaders,
  runAllowed,
  askForServer,
  askForChanges,
  askForWork,
];

/**
 * Whether a call runs, is asked for or is refused. Says nothing to anybody: the ledger, the card and the model hear of it
 * from the loop.
 */
export function classifyOperation(tool: string, args: JsonRecord, state: OperationState): Verdict {
  const call = new Call(tool, args, state);
  for (const row of ROWS) {
    const verdict = row(call);
    if (verdict) return verdict;
  }
  return call.category ? call.run() : call.ask();
}

function refuseTwoPaths(call: Call): Verdict | null {
  const { name, args, state } = call;
  const named = [args.path, args.file_path, args.filePath].map(trimmed).filter(Boolean);
  const paths = new Set(named.map((path) => meantPath(state.workDir, path)));
  if (name === 'git_diff' || paths.size < 2) return null;
  return call.refuse({
    reason: '参数里给了两个不同的文件路径，请只留下要用的那一个',
    audit: { category: 'file', eventType: 'file.paths-differ', detail: { tool: name, paths: named } },
  });
}

function refuseByZoneOrRule(call: Call): Verdict | null {
  const { address, state } = call;
  for (const target of call.targets) {
    const refusal = state.refusalOfPath(target);
    if (refusal) return call.refuse(refusal);
    for (const operation of operationsOn(target)) {
      const rule = state.ruleFor('file', target.path, operation);
      if (rule?.action === 'deny') return call.refuse(fileRefusal(target.path, operation, rule));
    }
  }
  const refusal = call.command?.refusal ?? state.found.files.refusal;
  if (refusal) return call.refuse(refusal);
  const rule = address ? state.ruleFor('network', address) : null;
  return rule?.action === 'deny' ? call.refuse(hostRefusal(call.name, address, rule)) : null;
}

/** Whatever is granted or allowed. */
function askAlways(call: Call): Verdict | null {
  const { name, category, action, args, state } = call;
  const high = (reason = call.reason, more: Partial<Verdict> = {}): Verdict =>
    call.ask({ risk: 'high', reason, ...more });
  const { changed } = call;
  // A deleted folder may hold tens of thousands of files, which lie where it lies.
  const top = state.workDir + sep;
  const places = changed.map(({ path }) =>
    path.startsWith(top) ? path.slice(top.length) : relative(state.workDir, path),
  );
  const core = places.find((place) => CRITICAL_PATTERNS.test(place.replaceAll(sep, '/')));
  if (core !== undefined) return high(`会改动项目的关键文件：${core}`, { category: 'critical_write' });
  if (category === 'delete' || ALWAYS_ASKED.has(name)) return high();
  if (!changed.every(({ path, withFolder }) => withFolder || isPathInside(path, state.workDir)))
    return high('会改动工作区之外的文件');
  if (call.command?.isRedLine) return high('这条命令可能删除内容、丢掉改动、影响整个系统或对外发布');
  if (name === 'automation' && action === 'create') return call.ask();
  if (name === 'terminal' && (action === 'spawn' || action === 'write')) return high();
  if (name === 'browser' && action === 'evaluate') return high('会在网页里运行脚本');
  if (name === 'browser' && !BROWSER_LOOKS.has(action) && !BROWSER_ACTS.has(action)) return high();
  if (name === 'http_request' && /^delete$/i.test(trimmed(args.method))) return high(`会删除 ${call.sendsTo} 上的内容`);
  const sendsTo = call.sendsTo.filter((host) => !state.mayReceive(host));
  if (sendsTo.length === 0) return null;
  if (sendsTo.includes('?')) return high('会把内容发到别的电脑，看不出是哪一台');
  return high(`会把内容发到 ${sendsTo.join('、')}。同意以后，这次任务再往那里发就不问了`, { sendsTo });
}

function askBySecretOrRule(call: Call): Verdict | null {
  const { line, category, state } = call;
  const credential = line && containsCredential(line);
  if (credential) return call.ask({ reason: `命令里带有凭据（${credential}）` });
  if (state.found.command?.hides || state.found.files.hides || state.showsSecrets())
    return call.ask({ reason: '可能会碰到存着密钥的文件，或你设了规则的文件' });

  const isGranted = state.grants[serverOf(call.tool) ?? (category as 'write' | 'exec')] === true;
  // Commands, and a job that nobody watches, may write where they work.
  const isExpected =
    (state.headless || call.command !== null) && call.changed.every(({ path }) => isPathInside(path, state.workDir));
  const rule = call.rules.find(
    (answer) => answer && answer.action !== 'allow' && !(answer.ruleId === DOCUMENTS_RULE && (isGranted || isExpected)),
  );
  return rule ? call.ask({ reason: rule.note ? `安全规则要求确认：${rule.note}` : '安全规则要求确认' }) : null;
}

function runReaders(call: Call): Verdict | null {
  const { name, category, action } = call;
  const onlyReads =
    ['read', 'memory', 'appdata'].includes(category ?? '') ||
    name === 'ask_user' ||
    (name === 'terminal' && (action === 'read' || action === 'close')) ||
    (name === 'automation' && action === 'list');
  if (onlyReads) return call.run();
  return call.command?.reading ? { ...call.run(), category: 'read', risk: 'low' } : null;
}

function runAllowed(call: Call): Verdict | null {
  const { rules, command } = call;
  const isAllowed = rules.length > 0 && rules.every((rule) => rule?.action === 'allow');
  return isAllowed && command?.rule !== null ? call.run() : null;
}

function serverOf(tool: string): `mcp:${string}` | null {
  const [prefix, server] = tool.split('__');
  return prefix?.toLowerCase() === 'mcp' && server ? `mcp:${server}` : null;
}

function askForServer(call: Call): Verdict | null {
  const category = serverOf(call.tool);
  if (!category) return null;
  const isGranted = call.state.grants[category] === true;
  return call.ask({ action: isGranted ? 'run' : 'ask', category, reason: '会调用你接入的 MCP 服务' });
}

function askForChanges(call: Call): Verdict | null {
  const { category, state } = call;
  if (category !== 'write') return null;
  return state.requireConfirmWrite && !state.grants.write ? call.ask() : call.run();
}

function askForWork(call: Call): Verdict | null {
  const { name, category, action, state } = call;
  const isOnPage = name === 'browser' && BROWSER_ACTS.has(action);
  const works =
    isOnPage || category === 'exec' || category === 'external' || (name === 'automation' && action === 'delete');
  if (!works) return null;
  const grant = isOnPage ? 'browser' : 'exec';
  return state.requireConfirmExec && !state.grants[grant] ? call.ask({ category: grant }) : call.run();
}
