import { Findings, LineJudge } from './line-judge';
import { joinedCommands, shellOf } from './line-parts';
import type { Sight } from './sight';

/** A line that only reads, as it runs: put together anew, since a shell could take the written one otherwise. */
export interface ReadingLine {
  line: string;
  env: NodeJS.ProcessEnv;
  /** Where it was judged. */
  folder: string;
}

const MAX_COMMANDS = 100;
/** A shell takes no longer one as a word of its own. */
const MAX_LINE = 100_000; // bytes

/** Takes a line apart as the shell would in the workspace, and puts together what may run in its place. null: it may do more. */
export function readingOf(command: string, sight: Sight): ReadingLine | null {
  const commands = joinedCommands(command, sight.platform);
  if (!commands || commands.length > MAX_COMMANDS) return null;
  const findings = new Findings(sight);
  const line = new LineJudge(commands, sight.workDir, findings).line();
  return line === null || Buffer.byteLength(line) > MAX_LINE
    ? null
    : { line, env: findings.env, folder: sight.workDir };
}

/**
 * The line for a program that runs it in a shell of its own. That one may have moved to another folder since; then it
 * goes back and says so, instead of reading other files than were judged.
 */
export function guardedLine({ line, env, folder }: ReadingLine): string {
  const { quoted } = shellOf('linux');
  const variables = Object.entries(env).map(([name, value]) => quoted(`${name}=${value}`));
  const note = quoted(`刚才在别的文件夹里，已经回到 ${folder}，这条命令还没有执行：按这里的路径再试一次。`);
  // Programs stay only where a line has led them that succeeded.
  return [
    `if [ "$(pwd -P)" = ${quoted(folder)} ]`,
    `then /usr/bin/env -i ${variables.join(' ')} sh -c ${quoted(line)} </dev/null`,
    `else cd ${quoted(folder)}; echo ${note} >&2`,
    'fi',
  ].join('; ');
}
