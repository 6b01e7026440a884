import { randomBytes } from 'node:crypto';
import { mkdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { attempt } from '../../../../base/data/shared/attempt';
import { cutText } from '../../../../base/data/shared/text';

/** A program that runs on when the call that has started it is over. */
export interface LeftProgram {
  command: string;
  isRunning(): boolean;
  end(): void;
}

const MAX_SHOWN = 80; // characters
/** Where its outputs go says nothing to the user. */
const OUTPUTS = /(?:\s*[\d&]?>{1,2}\s*(?:"[^"]*"|[^\s"]+))*\s*&?\s*$/;

/** What a shell does meanwhile; cmd joins commands with the same sign. */
const MEANWHILE = process.platform === 'win32' ? /$^/ : /(?<![&>])&(?![&>]).*$/s;

const folders = new Map<string, string>();
const programs = new Map<string, LeftProgram[]>();
/** Nobody else can guess its name. */
let parent: string | undefined;

/**
 * Where the commands of a conversation may write besides its workspace: `$TMPDIR`, on Windows `%TEMP%`. The first that
 * runs makes it. It is gone with the application, unless a program still runs that has been started there.
 */
export function scratchFolder(conversation: string): string {
  if (!parent) {
    parent = join(tmpdir(), `lorwen-${randomBytes(4).toString('hex')}`);
    process.once('exit', removeFolders);
  }
  // Short names: sockets may lie there, too.
  const folder = folders.get(conversation) ?? join(parent, String(folders.size + 1));
  folders.set(conversation, folder);
  return folder;
}

function removeFolders(): void {
  for (const folder of folders.values())
    if (runningIn(folder).length === 0)
      attempt('[Agent] 删除命令的临时文件夹', () => rmSync(folder, { recursive: true, force: true }));
}

/** The folder as commands find it. */
export function scratchEnv(folder: string, platform: string = process.platform): NodeJS.ProcessEnv {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  return scratchVariables(folder, platform);
}

export const scratchVariables = (folder: string, platform: string): NodeJS.ProcessEnv =>
  platform === 'win32' ? { TEMP: folder, TMP: folder } : { TMPDIR: folder };

export const runsOn = (folder: string, program: LeftProgram): void =>
  void programs.set(folder, [...runningIn(folder), program]);

/** What the commands of a conversation have left running. */
export const runningIn = (folder: string): LeftProgram[] =>
  (programs.get(folder) ?? []).filter((program) => program.isRunning());

/** As an answer names it. */
export const shownProgram = ({ command }: LeftProgram): string =>
  `\`${cutText(command.replace(MEANWHILE, '').replace(OUTPUTS, '').replace(/\s+/g, ' '), MAX_SHOWN, '…')}\``;
