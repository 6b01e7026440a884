/*
 * Describes the shell tool to the model and runs its commands. A command is refused, or executed
 * until it ends, and the outcome is turned into a result with output, exit code and message. A
 * verdict reached earlier is reused only if it was given for exactly the same command; otherwise
 * the command is judged on the spot. Programs left in the background are found by comparing what
 * runs in the scratch folder before and after.
 */
import { callsOf } from '../../../security/main/commands/calls';
import { type Refusal, refusalOfCommand } from '../../../security/main/commands/command-refusal';
import { PathGuard } from '../../../security/main/path-guard';
import { auditRecord, getRulesSnapshot } from '../../../security/main/security';
import type { ToolContext } from '../../main/context';
import { checkWorkspace } from '../../main/guarded-path';
import { toolClass } from '../../main/tool';
import { refuseToReplaceNews } from './replaced-news';
import { runningIn, scratchVariables } from './scratch-folder';
import { execCommandAsync, hasBash, lineFault } from './shell-command';

const USUAL_PROGRAMS =
  process.platform === 'win32' ? 'npm, git, python, curl, findstr' : 'npm, git, python, curl, grep, sed';

/** What else than the tool's name the model has to know. */
const SHELL =
  process.platform === 'win32'
    ? '. Commands run in cmd.exe, not in bash'
    : hasBash()
      ? ''
      : '. There is no bash here: commands run in a plain POSIX sh, without braces such as {a,b}, &> or [[ ]]';

const [SCRATCH, SERVER] =
  process.platform === 'win32'
    ? ['%TEMP%', 'start /b npm run dev > "%TEMP%\\dev.log" 2>&1']
    : ['$TMPDIR', 'npm run dev > "$TMPDIR/dev.log" 2>&1 &'];
const BACKGROUND = `${SCRATCH} is a scratch folder for files that nobody keeps. Start servers and watchers in the background: ${SERVER}. They go on when the task is done, and the user is told. Look at local pages with curl: no web tool opens localhost.`;

const DEFAULT_TIMEOUT_MS = 600_000;

function refusalNow(command: string, context: ToolContext): Refusal | null {
  const { platform } = process;
  const { workDir, appDataDir, scratchDir } = context;
  // The scratch variables are laid over the process's own, so that a path such as
  // "$TMPDIR/dev.log" is judged by the folder it will mean when the command runs.
  const env = { ...process.env, ...(scratchDir && scratchVariables(scratchDir, platform)) };
  const line = callsOf(command, platform, env);
  // Without a snapshot of the rules there is no verdict from them, and refusalOfCommand decides
  // with null.
  const rule = getRulesSnapshot()?.evaluateCommand(command, platform, line) ?? null;
  return refusalOfCommand(command, line, new PathGuard({ workDir, scratchDir, appDataDir, env }), rule);
}

/** Runs one command in the workspace to its end. */
export const BashTool = toolClass({
  name: 'bash',
  description: `Execute a shell command in the workspace directory. Supports common development tools (${USUAL_PROGRAMS}, etc.)${SHELL}. ${BACKGROUND}`,
  inputSchema: {
    type: 'object',
    properties: {
      command: { type: 'string', description: 'The shell command to execute' },
      timeout_ms: { type: 'number', description: 'Timeout in milliseconds, default 600000 (10 minutes)' },
    },
    required: ['command'],
  },
  faultIn: ({ command }) => lineFault(command),
  async check({ command }, context, found) {
    checkWorkspace(context.workDir);
    await refuseToReplaceNews(command, context.workDir, context, found);
  },
  async implementation({ command, timeout_ms }, context, admitted) {
    // What is known of it has been judged.
    const refusal = admitted.command?.command === command ? null : refusalNow(command, context);
    if (refusal) {
      // Recorded before the throw, which ends the call.
      auditRecord({ ...refusal.audit, decision: 'denied' });
      throw new Error(refusal.reason);
    }
    // Asked in check too, and again right before the start; if it throws, the command does not
    // run.
    await refuseToReplaceNews(command, context.workDir, context, admitted);
    // Whoever writes 0 wants no limit, and not a command that is ended halfway.
    const timeoutMs = timeout_ms || DEFAULT_TIMEOUT_MS;
    const { workDir, abortSignal, scratchDir } = context;
    // Must be taken before the command starts. Entries are compared by identity, so a server from
    // an earlier command is not reported as new.
    const runningBefore = runningIn(scratchDir ?? '');
    const outcome = await execCommandAsync(command, workDir, timeoutMs, abortSignal, admitted.reading, scratchDir);
    const { output, exitCode, error } = outcome;
    const hasLeftMore = runningIn(scratchDir ?? '').some((program) => !runningBefore.includes(program));
    const message = hasLeftMore
      ? `${outcome.message}. What it has started in the background is still running`
      : outcome.message;
    // Only exit code 0 is success. Output is passed on either way, so the model also sees what a
    // failed command printed.
    return { success: exitCode === 0, ...(error && { error }), data: { command, output, exitCode }, message };
  },
});
