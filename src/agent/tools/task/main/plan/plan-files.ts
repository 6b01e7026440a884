/*
 * Keeps plans as JSON files in the plans folder of one workspace. Saving and loading both get
 * their path from pathOf, which throws before a plan is written or read. list loads each file
 * through loadPlan, so the same checks hold there, and a broken file becomes an entry with its
 * error instead of ending the list.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { errorMessage } from '../../../../../base/data/shared/objects';
import { replaceFileSync } from '../../../../../base/files/main/atomic';
import { isSafeFileName } from '../../../../../base/files/main/paths';
import { resolveRealPath } from '../../../../../base/files/main/real-path';
import { ownFolder } from '../../../main/own-folder';
import { type ExecutionPlan, plainText, planOf } from './plan';

type SavedPlan =
  { filename: string; task_summary: string; steps: number; complexity: string } | { filename: string; error: string };

/** The plans that a workspace keeps. */
export class PlanFiles {
  constructor(private readonly workDir: string) {}

  /** Gives the whole path. */
  savePlan(plan: object, filename = `plan-${Date.now()}.json`): string {
    const path = this.pathOf(filename);
    replaceFileSync(path, JSON.stringify(plan, null, 2));
    return path;
  }

  loadPlan(filename: string): ExecutionPlan {
    const path = this.pathOf(filename);
    if (!existsSync(path)) throw new Error(`计划文件不存在: ${filename}`);
    // Two things can fail: text that isn't JSON throws in the parser, and JSON that isn't a plan
    // is refused below. list catches both.
    const plan = planOf(JSON.parse(readFileSync(path, 'utf8')));
    if (!plan) throw new Error(`文件里不是一份计划: ${filename}`);
    return plan;
  }

  list(): SavedPlan[] {
    // A workspace that has no plans folder yet has an empty list, not an error.
    const folder = ownFolder(this.workDir, 'plans');
    const names = folder && existsSync(folder) ? readdirSync(folder) : [];
    // flatMap lets a file give no entry at all: an unreadable .json is listed with its error,
    // while other files that aren't plans are left out.
    return names.sort().flatMap((filename): SavedPlan[] => {
      try {
        const { task_summary, steps, complexity } = this.loadPlan(filename);
        const title = plainText(task_summary) || '（无标题）';
        return [{ filename, task_summary: title, steps: steps.length, complexity: plainText(complexity) || 'unknown' }];
      } catch (error) {
        // Plans may be saved under any name; what else lies here is no concern.
        return filename.endsWith('.json') ? [{ filename, error: errorMessage(error) }] : [];
      }
    });
  }

  /** Throws for what lies elsewhere. A project from elsewhere may bring a link in the file's place, too. */
  pathOf(filename: string): string {
    const folder = ownFolder(this.workDir, 'plans');
    const path = join(folder ?? '', filename);
    // A link in the file's place resolves to another path and is refused. The comparison needs a
    // folder that is already resolved, and a file that doesn't exist yet must resolve to itself,
    // since savePlan asks for new names too.
    if (!folder || !isSafeFileName(filename) || resolveRealPath(path) !== path)
      throw new Error(`计划只能放在工作区的 .lorwen/plans 里，文件名不能带路径: ${filename}`);
    return path;
  }
}
