import { runProgram } from '../../../../base/process/main/run-program';

export type Command = [program: string, args: string[]];

/** PowerShell ends a text at any kind of single quote; a doubled one stands for itself. */
export const forPowerShell = (text: string): string => `'${text.replace(/['‘’‚‛]/g, '$&$&')}'`;
export const forAppleScript = (text: string): string => `"${text.replace(/[\\"]/g, '\\$&')}"`;

export const powerShell = (script: string): Command => [
  'powershell',
  ['-NoProfile', '-STA', '-Command', `[Console]::OutputEncoding = [Text.Encoding]::UTF8; ${script}`],
];

/** Runs a program of the system's. Rejects when it isn't there. */
export const runScript = ([program, args]: Command) =>
  // Started from a newer PowerShell's terminal, the system's own would look for its commands among that one's.
  runProgram(program, args, { env: { ...process.env, PSModulePath: undefined } });
