import { readFile } from 'node:fs/promises';
import { errorMessage, type JsonRecord, recordOf } from '../../../base/data/shared/objects';
import { cutText, trimmed } from '../../../base/data/shared/text';
import { kindOf } from '../../../base/files/main/entry-kind';
import type { AskedCall } from '../../../shell/bridge/shared/types';
import type { CommandFindings } from '../../security/main/commands/judge-command';
import type { AuditFields } from '../../security/main/ledger/audit-log';
import { guardFromContext } from '../../security/main/path-guard';
import type { ReadingLine } from '../../security/main/reading/reading';
import { realTarget, type TargetPath } from '../../security/main/target-path';
import { getToolMeta } from '../../security/shared/tool-meta';
import type { Permission, ToolContext } from '../../tools/main/context';
import { fileWriteLock } from '../../tools/main/file-write-lock';
import { namedTargets, targetPaths } from '../../tools/main/target-paths';
import type { ToolResult } from '../../tools/main/tool';
import { isDryRun } from '../../tools/shared/deed';
import { askedCall } from './asked-call';
import type { Cards } from './cards';
import type { Copies, End } from './copies';
import { isDiskFull } from './file-history-room';
import type { Judge, JudgeSettings } from './judge';
import { NOTHING_FOUND, type Verdict } from './operation';
import type { Secrets } from './secrets';
import type { Admission, PlaceInReply } from './tool-calls';

const REFUSED_BY_USER = '用户没有同意，这一步没有做。不要换个办法做同一件事；接着做别的，最后说明它没有做。';
const NOBODY_THERE = '现在没有人能确认，这一步没有执行。换一种不需要确认的做法，或者在最后说明没有做。';
const SECRET_ALONE = '这一步会把没给你看的内容发出去，要用户当面同意才行。';
const NO_ROOM = '磁盘满了，留不下改动前的副本：这一步做了就不能再退回来';
const MAX_SHOWN_SECRET = 200;

/** A verdict, and what it was reached with. */
interface Judged {
  verdict: Verdict;
  command?: CommandFindings;
  reading?: ReadingLine;
  /** Whether the call could run unasked by now. */
  isGranted(): boolean;
  /** It would carry away what the user keeps from models. */
  carriesSecrets?: true;
}

/** A later call of a reply, on the card of the first one. */
interface Alike {
  own: JsonRecord;
  call: AskedCall;
}

interface GateOptions {
  toolContext: ToolContext;
  secrets: Secrets;
  judge: Judge;
  cards: Cards;
  settings(): JudgeSettings;
  audit(fields: AuditFields): void;
  copies: Pick<Copies, 'before'>;
  /** Who holds the files that a call writes. */
  holder: string;
  signal: AbortSignal;
  /** Nobody has answered a confirmation: the run ends. */
  onLate(): void;
  /** What the user should know besides before a call of high risk; "" for nothing. */
  warn(toolName: string, args: JsonRecord): Promise<string>;
}

/** What stands between the model's call and the tool: the verdict, the user, other runs, and a copy for the way back. */
export class Gate {
  /** Ends with the call under way: what a tool has asked is then of no use any more. */
  private callEnd = new AbortController();
  /** For programs that the one under way has started. */
  private readonly programEnds: End[] = [];
  /** What the user has said to calls before their turn, and to which reason. */
  private readonly answered = new WeakMap<JsonRecord, { isAllowed: boolean; reason: string }>();

  constructor(private readonly options: GateOptions) {}

  async admit(
    name: string,
    asked: JsonRecord,
    { own, later }: PlaceInReply = { own: asked, later: [] },
  ): Promise<Admission> {
    const { toolContext, secrets, copies, holder, signal } = this.options;
    const answered = this.answered.get(own);
    if (answered?.isAllowed === false) return { instead: refusedBy(REFUSED_BY_USER) };
    const args = secrets.argsFor(name, asked);
    // Refused arguments change nothing: the tool says so itself.
    const tool = toolContext.toolRegistry.get(name);
    if (tool?.validateArgs(args)) return { args, admitted: {}, release() {} };
    const onlyLooks = isPreview(name, args);
    const deed = onlyLooks ? 'file_read' : name;
    const findTargets = async (): Promise<TargetPath[]> => {
      const found = await targetPaths(name, args, toolContext);
      return onlyLooks ? found.map((target) => ({ ...target, operation: 'read' })) : found;
    };
    let targets = await findTargets();
    const sent = secrets.sentBy(name, asked);
    const judged = await this.withSecrets(name, args, sent, await this.judge(deed, args, targets));
    const { verdict, command: found, reading } = judged;
    const command = verdict.action === 'run' && tool?.commandOf?.(tool.coerceArgs(args));
    const fault = command || verdict.action === 'ask' ? await this.faultOf(name, args, targets, judged) : null;
    if (fault) return { args, admitted: {}, fault, release() {} };
    const refusal = command ? await this.refuseOrAskForCommand(command) : null;
    if (refusal) return { instead: refusal };
    const unwritable = verdict.action === 'refuse' ? null : await this.refusalOfText(name, args, targets);
    if (unwritable) return { instead: { success: false, error: unwritable, data: null } };
    const isAgreed = verdict.action === 'ask' && answered !== undefined && answered.reason === verdict.reason;
    if (verdict.action !== 'run' && !isAgreed) {
      const mayShare = verdict.action === 'ask' && !onlyLooks;
      const alike = mayShare ? await this.alikeAmong(later, name, judged) : [];
      const instead = await this.refuseOrAsk(deed, args, judged, signal, alike);
      signal.throwIfAborted();
      if (instead) return { instead };
      // Files may have come and gone while the user thought about it.
      targets = await findTargets();
    }
    const changed = targets.filter(({ operation }) => operation !== 'read').map(({ path }) => path);
    if (!(await fileWriteLock.acquire(changed, holder, signal))) throw signal.reason;
    const callEnd = new AbortController();
    this.callEnd = callEnd;
    let end: End | undefined;
    const free = (): void => {
      callEnd.abort();
      fileWriteLock.release(changed, holder);
    };
    const release = async (): Promise<void> => {
      try {
        await end?.();
        for (const endProgram of this.programEnds.splice(0)) await endProgram();
      } finally {
        free();
      }
    };
    try {
      end = await copies.before({ name, args, targets, command: found, reading }, signal);
    } catch (error) {
      const instead = signal.aborted ? null : await this.withoutCopy(deed, args, verdict, error);
      if (signal.aborted || instead) free();
      signal.throwIfAborted();
      if (instead) return { instead };
    }
    const writes = changed.length > 0 && { forceWrite: verdict.category === 'critical_write', targets };
    return { args, admitted: { command: found, reading, ...writes }, release };
  }

  /** null: the disk has no room for a copy, and the user wants the call all the same. */
  private async withoutCopy(name: string, args: JsonRecord, verdict: Verdict, error: unknown) {
    const failure = { success: false, error: `没能先留下原样的副本，这一步没有执行：${errorMessage(error)}` };
    if (!isDiskFull(error)) return failure;
    const judged = { verdict: { ...verdict, action: 'ask', reason: NO_ROOM } as const, isGranted: () => false };
    return this.refuseOrAsk(name, args, judged, this.options.signal).catch(() => failure);
  }

  /**
   * Why nobody needs to be asked about a call: it would fail anyway. Of files that nobody may look into unasked, even that
   * would tell something.
   */
  private async faultOf(
    name: string,
    args: JsonRecord,
    targets: readonly TargetPath[],
    found: Judged,
  ): Promise<ToolResult | null> {
    const { judge, settings, toolContext } = this.options;
    const looked = targets.map((target): TargetPath => ({ ...target, operation: 'read' }));
    const mayLook = judge.verdict('file_read', {}, looked, NOTHING_FOUND, settings()).action === 'run';
    return (mayLook && (await toolContext.toolRegistry.get(name)?.failureOf(args, toolContext, found))) || null;
  }

  /** For tools that ask before they let a program of their own go on. */
  needsConfirmation(name: string, input: unknown): boolean {
    const { judge, settings, toolContext } = this.options;
    const args = recordOf(input);
    const guard = guardFromContext(toolContext);
    const targets = namedTargets(name, args, toolContext.workDir).map((target) => realTarget(target, guard));
    // What a command reads takes a while to find out.
    return (
      typeof args.command === 'string' || judge.verdict(name, args, targets, NOTHING_FOUND, settings()).action !== 'run'
    );
  }

  async refusal(name: string, input: unknown): Promise<string | null> {
    const args = recordOf(input);
    const targets = await targetPaths(name, args, this.options.toolContext);
    const { action, reason, audit } = (await this.judge(name, args, targets)).verdict;
    if (action !== 'refuse') return null;
    this.options.audit({ ...audit!, decision: 'denied' });
    return reason;
  }

  /** Keeps what a program that has asked is about to change. */
  async keepFor(name: string, input: unknown): Promise<void> {
    const { toolContext, signal, copies } = this.options;
    const args = recordOf(input);
    const targets = await targetPaths(name, args, toolContext);
    this.programEnds.push(await copies.before({ name, args, targets, isWithin: true }, signal));
  }

  /** `folder`: where a command would run. */
  async confirm(name: string, input: unknown, always = false, folder?: string): Promise<Permission | null> {
    const args = recordOf(input);
    const targets = await targetPaths(name, args, this.options.toolContext);
    const judged = await this.judge(name, args, targets, folder);
    if (judged.verdict.action === 'run' && !always) return { reading: judged.reading };
    const signal = AbortSignal.any([this.options.signal, this.callEnd.signal]);
    const isGranted = (): boolean => !always && judged.isGranted();
    return (await this.refuseOrAsk(name, args, { ...judged, isGranted }, signal)) === null ? {} : null;
  }

  /** A text that only stands for something must not take the place of what it stands for. */
  private async refusalOfText(name: string, args: JsonRecord, targets: readonly TargetPath[]): Promise<string | null> {
    const { secrets } = this.options;
    const refusal = secrets.refusalOfText(name, args, '');
    const target = targets[0]?.path;
    const isFile = getToolMeta(name)?.category === 'write' && target !== undefined && kindOf(target) === 'file';
    if (!refusal || !isFile) return refusal;
    // What the file itself holds may stay.
    return secrets.refusalOfText(name, args, await readFile(target, 'utf8').catch(() => ''));
  }

  /** What the user keeps from models leaves the application only when the user has seen where to, whatever is granted. */
  private async withSecrets(name: string, args: JsonRecord, sent: string[], judged: Judged): Promise<Judged> {
    const { verdict, reading } = judged;
    // What only reads carries nothing away.
    if (sent.length === 0 || verdict.action === 'refuse' || reading) return judged;
    const values = sent.map((value) => `「${cutText(value, MAX_SHOWN_SECRET, '……')}」`).join('、');
    const receiver = await this.receiverOf(name, args);
    const what = `会把${values}原样交给${/^\w/.test(receiver) ? ' ' : ''}${receiver}`;
    const reason = verdict.action === 'ask' ? `${what}。${verdict.reason}` : what;
    return { ...judged, verdict: { ...verdict, action: 'ask', reason }, isGranted: () => false, carriesSecrets: true };
  }

  private async receiverOf(name: string, args: JsonRecord): Promise<string> {
    if (typeof args.command === 'string') return '这条命令';
    const { toolContext } = this.options;
    const tool = toolContext.toolRegistry.get(name);
    const address = trimmed(args.url) || (await tool?.receiver?.(toolContext)) || '';
    if (URL.canParse(address)) return new URL(address).host;
    if (tool?.mcpServerName) return `MCP 服务 ${tool.mcpServerName}`;
    return getToolMeta(name)?.label ?? (tool?.receiver ? '浏览器里的网页' : name);
  }

  /** `reading`: what runs in the place of a command that runs unasked and only reads. */
  private async judge(
    name: string,
    args: JsonRecord,
    targets: readonly TargetPath[],
    folder?: string,
  ): Promise<Judged> {
    const { judge, settings } = this.options;
    const found = await judge.findOut(name, args, targets, folder);
    const verdictNow = (): Verdict => judge.verdict(name, args, targets, found, settings());
    const verdict = verdictNow();
    const reading = (verdict.action === 'run' && found.command?.reading) || undefined;
    return { verdict, command: found.command ?? undefined, reading, isGranted: () => verdictNow().action === 'run' };
  }

  /** Of a command that a tool runs besides. */
  private async refuseOrAskForCommand(command: string): Promise<ToolResult | null> {
    const { signal } = this.options;
    const judged = await this.judge('bash', { command }, []);
    const refusal =
      judged.verdict.action === 'run' ? null : await this.refuseOrAsk('bash', { command }, judged, signal);
    signal.throwIfAborted();
    return refusal;
  }

  /** The later calls of a reply that would ask the same: one card is enough for all of them. */
  private async alikeAmong(later: readonly JsonRecord[], name: string, { verdict, carriesSecrets }: Judged) {
    const { settings, secrets, toolContext } = this.options;
    const tool = toolContext.toolRegistry.get(name);
    const alike: Alike[] = [];
    if (carriesSecrets || settings().headless) return alike;
    for (const own of later) {
      const args = secrets.argsFor(name, tool?.coerceArgs(own) ?? own);
      if (tool?.validateArgs(args) || isPreview(name, args) || secrets.sentBy(name, own).length > 0) continue;
      const targets = await targetPaths(name, args, toolContext).catch(() => null);
      const other = targets && (await this.judge(name, args, targets));
      const isSame = (['action', 'category', 'risk', 'reason'] as const).every(
        (part) => other?.verdict[part] === verdict[part],
      );
      // One that would fail by now is looked at when its turn comes.
      if (
        !isSame ||
        (await this.faultOf(name, args, targets!, other!)) ||
        (await this.refusalOfText(name, args, targets!))
      )
        continue;
      alike.push({ own, call: await askedCall(name, args, toolContext) });
    }
    return alike;
  }

  /** null: the user allows it. */
  private async refuseOrAsk(
    toolName: string,
    args: JsonRecord,
    judged: Judged,
    signal: AbortSignal,
    alike: readonly Alike[] = [],
  ): Promise<ToolResult | null> {
    const { audit, judge, settings } = this.options;
    const { verdict, carriesSecrets } = judged;
    if (verdict.action === 'refuse') {
      audit({ ...verdict.audit!, decision: 'denied' });
      return { success: false, error: verdict.reason, data: null };
    }
    const isAllowed = !settings().headless && (await this.ask(toolName, args, judged, signal, alike));
    if (isAllowed) {
      if (verdict.sendsTo) judge.agreed(verdict.sendsTo);
      return null;
    }
    const alone = `${carriesSecrets ? SECRET_ALONE : ''}${NOBODY_THERE}`;
    return refusedBy(settings().headless ? alone : REFUSED_BY_USER);
  }

  private async ask(
    toolName: string,
    args: JsonRecord,
    { verdict: { category, risk, reason }, isGranted }: Judged,
    signal: AbortSignal,
    alike: readonly Alike[],
  ): Promise<boolean> {
    const { audit, cards, onLate, warn, toolContext } = this.options;
    // The category holds only what stands for the server in the names of its tools.
    const server = toolContext.toolRegistry.get(toolName)?.mcpServerName;
    const record = (event: string, decision: AuditFields['decision']): void =>
      audit({ category: 'tool', eventType: `tool.${event}`, decision, detail: { tool: toolName, category, risk } });
    const asked = [args, ...alike.map(({ call }) => call.args)];
    const warnings = risk === 'high' ? await Promise.all(asked.map((each) => warn(toolName, each))) : [];
    for (const _ of asked) record('confirm-asked', 'asked');
    const answer = await cards.ask(
      {
        toolName,
        ...(await askedCall(toolName, args, toolContext)),
        category,
        riskLevel: risk,
        reason: [...new Set(warnings)].join('') + reason,
        ...(alike.length > 0 && { alike: alike.map(({ call }) => call) }),
        ...(category.startsWith('mcp:') && { server: server ?? category.slice('mcp:'.length) }),
      },
      signal,
      isGranted,
    );
    const allowed = asked.map((_, at) => answer.kind === 'yes' && !answer.leftOut?.includes(at));
    for (const isAllowed of allowed) record('confirm-answered', isAllowed ? 'allowed' : 'denied');
    for (const [at, { own }] of alike.entries()) this.answered.set(own, { isAllowed: allowed[at + 1]!, reason });
    if (answer.kind === 'late') onLate();
    return allowed[0]!;
  }
}

const refusedBy = (error: string): ToolResult => ({ success: false, error, data: { denied: true } });

/** Who asks what a change would do only reads the files. */
const isPreview = (name: string, args: JsonRecord): boolean =>
  isDryRun(args) && ['write', 'delete'].includes(getToolMeta(name)?.category ?? '');
