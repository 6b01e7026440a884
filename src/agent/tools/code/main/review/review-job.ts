import { statSync } from 'node:fs';
import { safeRead } from '../../../../../base/files/main/text-file';
import { PathGuard } from '../../../../security/main/path-guard';
import { denialCheck, isPassedEntry, noteOnWithheld, type SearchRoot } from '../../../files/main/walk';
import { sourceFiles } from '../source-files';
import { type Finding, type Group, reviewText, SEVERITIES, type Severity } from './checks';

const MAX_FILES = 50;
const CODE = /\.(?:js|ts|jsx|tsx|py|java|c|cpp|h|go|rs)$/i;
const COSTS: Record<Severity, number> = { critical: 15, high: 8, medium: 3, low: 1, info: 0 };

export interface ReviewRequest {
  root: SearchRoot;
  /** As the argument names it. */
  path: string;
  groups: Group[];
  maxLines: number;
}

/** A job. */
export function reviewCode({ root, path, groups, maxLines }: ReviewRequest): object {
  const { files, withheld } = filesOf(root, path);
  const findings = files
    .flatMap(({ path, shown }) => reviewText(safeRead(path), shown, groups, maxLines))
    .sort((a, b) => SEVERITIES.indexOf(a.severity) - SEVERITIES.indexOf(b.severity));
  const count = (severity: Severity): number => findings.filter((finding) => finding.severity === severity).length;
  const [critical, high, medium, low, info] = SEVERITIES.map(count);
  const total = findings.length;
  return {
    success: true,
    files_reviewed: files.length,
    findings,
    stats: { total, critical, high, medium, low, info },
    score: calculateScore(findings),
    message: `审查了 ${files.length} 个文件，发现 ${total} 个问题（${critical} 严重, ${high} 高, ${medium} 中）${noteOnWithheld(withheld)}`,
  };
}

function filesOf(root: SearchRoot, shown: string): { files: { path: string; shown: string }[]; withheld: string[] } {
  const { folder, prefix, guard } = root;
  const isDenied = denialCheck(root);
  const withheld: string[] = [];
  if (!statSync(folder).isDirectory()) return { files: [{ path: folder, shown }], withheld };
  const passesOver = (name: string): boolean => isPassedEntry({ name });
  const files: { path: string; shown: string }[] = [];
  for (const { path, below } of sourceFiles(folder, { guard: new PathGuard(guard), extensions: CODE, passesOver })) {
    if (files.length === MAX_FILES) break;
    if (isDenied(path)) withheld.push(prefix + below);
    else files.push({ path, shown: prefix + below });
  }
  return { files, withheld };
}

export const calculateScore = (findings: readonly Pick<Finding, 'severity'>[]): number =>
  Math.max(
    0,
    findings.reduce((score, { severity }) => score - COSTS[severity], 100),
  );
