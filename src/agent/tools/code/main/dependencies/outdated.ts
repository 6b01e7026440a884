import { isRecord, parseJson, recordsOf } from '../../../../../base/data/shared/objects';
import { runProgram } from '../../../../../base/process/main/run-program';

const LIMIT_MS = 120_000;
/** A project's own settings may name the program that fetches sources. */
const REPORT = ['outdated', '--json', '--ignore-scripts', '--git=git'];
export const REPORT_COMMAND = ['npm', ...REPORT].join(' ');

/** npm's report on packages that have newer versions. Never fails. */
export async function findOutdated(cwd: string, signal: AbortSignal): Promise<object> {
  const result = await runProgram('npm', REPORT, { cwd, signal, timeoutMs: LIMIT_MS }).catch(() => null);
  // It ends with 1 when there is something to report.
  const outdated = result && !result.timedOut ? parseOutdated(result.out) : null;
  if (!outdated) return { success: true, outdated: [], count: 0, message: '无法检测过期依赖（可能没有 node_modules）' };
  return { success: true, outdated, count: outdated.length, message: `发现 ${outdated.length} 个过期依赖` };
}

/** null: npm said that it failed, or nothing that makes sense. */
export function parseOutdated(out: string): object[] | null {
  const report = parseJson(out.trim() || '{}');
  if (!isRecord(report) || 'error' in report) return null;
  return Object.entries(report).flatMap(([name, found]) =>
    recordsOf<Record<string, unknown>>([found].flat()).map(({ current, wanted, latest, type = 'unknown' }) => {
      return { name, current, wanted, latest, type };
    }),
  );
}
