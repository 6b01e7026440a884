/*
 * Installs the CLI through npm when the user wants it, and keeps the outcome in a JSON file
 * between starts. A check first asks whether the program answers, then whether it is wanted, when
 * the last attempt was and whether Node.js is there, before npm is run. Each outcome that it
 * records is also sent on as a status with a message. The file is read anew at each step, so the
 * steps share no state in memory except the check that is under way.
 */
import { join } from 'node:path';
import { DAY_MS } from '../../../../../base/data/shared/dates';
import { errorMessage, isRecord } from '../../../../../base/data/shared/objects';
import { cutText } from '../../../../../base/data/shared/text';
import { replaceFileSync } from '../../../../../base/files/main/atomic';
import { readJsonFile } from '../../../../../base/files/main/json-file';
import { type RunResult, runProgram } from '../../../../../base/process/main/run-program';
import type { CcState } from '../../../../../shell/bridge/shared/types';

type Status = Exclude<CcState['status'], 'pending'>;

export interface InstallerOptions {
  userData: string;
  now(): number;
  /** The user has switched the tool on: nobody gets a program for the whole computer unasked. */
  isWanted(): boolean;
  send(progress: { status: Status; message: string }): void;
  /** Looks anew. */
  detect(): Promise<boolean>;
  run?: typeof runProgram;
}

const PACKAGE = '@anthropic-ai/claude-code';
/** Its install script puts the program in place; newer versions of npm run none unless told to. */
const INSTALL = ['install', '-g', `--allow-scripts=${PACKAGE}`, PACKAGE];
/**
 * Built from the arguments that are really run, so the command shown to the user can't drift from
 * them.
 */
export const INSTALL_COMMAND = ['npm', ...INSTALL].join(' ');

const COOL_DOWN_MS = DAY_MS;
const INSTALL_MS = 300_000;
const PROBE_MS = 5000;
/**
 * Also the base for incomplete files. A `lastAttempt` of 0 means never tried, which the daily
 * pause relies on.
 */
const NOTHING_YET: CcState = { status: 'pending', lastAttempt: 0, attempts: 0 };

/** Gets the coding CLI with the user's own npm, at most once a day. */
export class ClaudeInstaller {
  private readonly path: string;
  private checking: Promise<void> | null = null;

  constructor(private readonly options: InstallerOptions) {
    this.path = join(options.userData, 'ccAutoInstall.json');
  }

  /** As the pages show it: an installation that is gone counts as none. */
  async status(): Promise<CcState> {
    const state = this.read();
    return state.status === 'installed' && !(await this.options.detect()) ? NOTHING_YET : state;
  }

  /**
   * Calls that come during a check get the same promise, so npm isn't started twice. It is let go
   * even after a failure, and the next call checks anew.
   */
  ensure(): Promise<void> {
    this.checking ??= this.check().finally(() => {
      this.checking = null;
    });
    return this.checking;
  }

  private async check(): Promise<void> {
    const { now, detect, isWanted } = this.options;
    let state = this.read();
    const isKnown = state.status === 'installed';
    // The program is started for this question only if it was installed before or is wanted now.
    if ((isKnown || isWanted()) && (await detect())) {
      // The user may have installed it.
      if (!isKnown) this.write({ ...NOTHING_YET, status: 'installed' });
      return this.tell('installed', '超级工具已就绪');
    }
    if (!isWanted()) return;
    // The program was there and is gone: the old record is cleared, or its recent attempt would
    // hold back the new installation.
    if (isKnown) {
      state = NOTHING_YET;
      this.write(state);
    }
    // After 23 hours a failure still holds back the next attempt; after 25 it doesn't.
    const isTriedToday = state.lastAttempt !== 0 && now() - state.lastAttempt < COOL_DOWN_MS;
    // Whoever was asked to install Node.js may have done so since.
    if (isTriedToday && state.status !== 'no-node') return;
    if (await this.hasNode()) return this.install();
    // Within the day nothing is recorded, else each look would move `lastAttempt` on and the pause
    // would start over.
    if (!isTriedToday) this.finish('no-node', '未检测到 Node.js');
  }

  private async install(): Promise<void> {
    // Written before npm starts, so an attempt cut short by the end of the app still counts for
    // the daily pause.
    this.write({ ...this.read(), status: 'installing', lastAttempt: this.options.now() });
    this.tell('installing', '正在准备超级工具…');
    console.info(`[CC] 开始安装 ${PACKAGE}`);
    let result: RunResult;
    try {
      result = await this.run(INSTALL, INSTALL_MS);
    } catch (error) {
      return this.fail(errorMessage(error));
    }
    const { code, err, timedOut } = result;
    // The earlier error is handed on, because `finish` replaces the whole state and would drop it.
    if (timedOut) return this.finish('failed', '超级工具安装超时', this.read().lastError);
    // An exit code of 0 isn't enough: the program has to answer as well.
    if (code === 0 && (await this.options.detect())) return this.finish('installed', '超级工具已就绪');
    this.fail(err || `npm 以 ${code} 结束，但 claude --version 没有回答`);
  }

  private run(args: string[], timeoutMs: number, program = 'npm'): Promise<RunResult> {
    return (this.options.run ?? runProgram)(program, args, { timeoutMs });
  }

  private async hasNode(): Promise<boolean> {
    // A program that can't be started and one that ends with another code both count as no
    // Node.js.
    return (await this.run(['--version'], PROBE_MS, 'node').catch(() => null))?.code === 0;
  }

  private fail(reason: string): void {
    this.finish('failed', '超级工具安装失败，下次启动重试', cutText(reason, 500));
  }

  private finish(status: Status, message: string, lastError?: string): void {
    // Counted at the end of an attempt: a record with 1 attempt becomes 2, whatever the outcome.
    const attempts = this.read().attempts + 1;
    // The day runs from the end of the attempt. Without a `lastError`, an older one vanishes from
    // the file.
    this.write({ status, lastAttempt: this.options.now(), attempts, ...(lastError && { lastError }) });
    this.tell(status, message);
    console.info(`[CC] ${message}`, lastError ?? '');
  }

  private tell(status: Status, message: string): void {
    this.options.send({ status, message });
  }

  private read(): CcState {
    const content = readJsonFile(this.path);
    // A file that is missing, unreadable or no record counts as nothing yet; one with just a
    // status gets 0 for the other fields.
    return content.state === 'there' && isRecord(content.value)
      ? { ...NOTHING_YET, ...(content.value as Partial<CcState>) }
      : NOTHING_YET;
  }

  private write(state: CcState): void {
    // A state that can't be saved is only logged, so the installation goes on.
    try {
      replaceFileSync(this.path, JSON.stringify(state, null, 2));
    } catch (error) {
      console.warn('[CC] 记录安装状态失败:', errorMessage(error));
    }
  }
}
