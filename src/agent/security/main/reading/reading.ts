import { isTooLong } from '../../shared/settled-line';
import { MAX_TEXT, parseShellLine } from '../../shared/shell-line';
import { Findings, LineJudge, MAX_LINE } from './line-judge';
import { shellOf } from './line-parts';
import type { Sight } from './sight';
import { MAX_COMMANDS, stepsOf } from './steps';

/** A line that only reads, as it runs: put together anew, since a shell could take the written one otherwise. */
export interface ReadingLine {
  line: string;
  env: NodeJS.ProcessEnv;
  /** Where it was judged. */
  folder: string;
}

export interface Reading {
  /** null when the line may do more than read. */
  reading: ReadingLine | null;
  /** It shows what the agent mustn't see, whatever else it does. */
  hidden: boolean;
}

/** Takes a line apart as the shell would in the workspace, and puts together what may run in its place. */
export async function judgeLine(command: string, sight: Sight): Promise<Reading> {
  const nothing = { reading: null, hidden: false };
  if (command.length > MAX_TEXT) return nothing;
  const parsed = parseShellLine(command, sight.platform);
  // It asks whatever is granted.
  if (isTooLong(parsed)) return nothing;
  const steps = stepsOf(command, sight.platform);
  const findings = new Findings(sight);
  const line = steps && (await new LineJudge(steps, sight.workDir, findings).line());
  const { env, hidden } = findings;
  if (line !== null && !hidden && Buffer.byteLength(line) <= MAX_LINE)
    return { reading: { line, env, folder: sight.workDir }, hidden };
  const asWritten = new LineJudge(parsed.commands.slice(0, MAX_COMMANDS), sight.workDir, new Findings(sight));
  return { reading: null, hidden: hidden || (await asWritten.showsSecrets()) };
}

/**
 * The line for a program that runs it in a shell of its own. That one may have moved to another folder since; then it
 * goes back and says so, instead of reading other files than were judged.
 */
export function guardedLine({ line, env, folder }: ReadingLine): string {
  const { quoted } = shellOf('linux');
  const variables = Object.entries(env).map(([name, value]) => quoted(`${name}=${value}`));
  const note = quoted(`刚才在别的文件夹里，已经回到 ${folder}，这条命令还没有执行：按这里的路径再试一次。`);
  return [
    `{ [ "$(pwd -P)" = ${quoted(folder)} ] || { cd ${quoted(folder)}; echo ${note} >&2; false; }; }`,
    `/usr/bin/env -i ${variables.join(' ')} sh -c ${quoted(line)} </dev/null`,
  ].join(' && ');
}
