/*
 * Runs a review over one file or the code files of a folder. filesOf collects the paths with the
 * names to show; reviewCode reads each file, has reviewText check it, then sorts and counts the
 * findings. Files over the limit, files read only in part and a folder without code are told in
 * the message and leave the review without a score; withheld files are only noted.
 */
import { statSync } from 'node:fs';
import { linesOf } from '../../../../../base/data/shared/text';
import { safeRead } from '../../../../../base/files/main/text-file';
import { PathGuard } from '../../../../security/main/path-guard';
import { denialCheck, isPassedEntry, noteOnWithheld, type SearchRoot } from '../../../files/main/walk';
import { sourceFiles } from '../source-files';
import { type Finding, type Group, reviewText, SEVERITIES, type Severity } from './checks';

const MAX_FILES = 10_000;
/** Of those that were cut. */
const MAX_NAMED = 5;
const CODE = /\.(?:js|ts|jsx|tsx|py|java|c|cpp|h|go|rs)$/i;
/**
 * What a finding takes off a score of 100: one critical and two low leave 100 - 15 - 2 = 83.
 */
const COSTS: Record<Severity, number> = { critical: 15, high: 8, medium: 3, low: 1, info: 0 };

export interface ReviewRequest {
  root: SearchRoot;
  /** As the argument names it. */
  path: string;
  groups: Group[];
  /** Of each file; all of them unless given. */
  maxLines?: number;
}

/** A job. */
export function reviewCode({ root, path, groups, maxLines = Number.POSITIVE_INFINITY }: ReviewRequest): object {
  const { files, withheld, left } = filesOf(root, path);
  const cut: string[] = [];
  // The sort is stable, so findings of equal severity stay in the order of the files.
  const findings = files
    .flatMap(({ path, shown }) => {
      const text = safeRead(path);
      if (linesOf(text).length > maxLines) cut.push(shown);
      return reviewText(text, shown, groups, maxLines);
    })
    .sort((a, b) => SEVERITIES.indexOf(a.severity) - SEVERITIES.indexOf(b.severity));
  const count = (severity: Severity): number => findings.filter((finding) => finding.severity === severity).length;
  // The names must stand in the order of SEVERITIES.
  const [critical, high, medium, low, info] = SEVERITIES.map(count);
  const total = findings.length;
  // Empty only when there were files and each was read in full, which is what the score below
  // depends on.
  const unread = [
    files.length === 0 && '。这里没有能审查的代码文件',
    left > 0 && `。还有 ${left} 个文件没有看，请按子文件夹分几次审查`,
    cut.length > 0 && `。${cut.length} 个文件只看了前 ${maxLines} 行：${cut.slice(0, MAX_NAMED).join('、')}`,
  ]
    .filter(Boolean)
    .join('');
  return {
    success: true,
    files_reviewed: files.length,
    findings,
    stats: { total, critical, high, medium, low, info },
    // What wasn't read has no score.
    score: unread ? null : calculateScore(findings),
    message: `审查了 ${files.length} 个文件，发现 ${total} 个问题（${critical} 严重, ${high} 高, ${medium} 中）${unread}${noteOnWithheld(withheld)}`,
  };
}

interface FoundFiles {
  files: { path: string; shown: string }[];
  withheld: string[];
  /** How many more there are. */
  left: number;
}

function filesOf(root: SearchRoot, shown: string): FoundFiles {
  const { folder, prefix, guard } = root;
  const isDenied = denialCheck(root);
  const withheld: string[] = [];
  // A file that is named itself is taken whatever its extension is.
  if (!statSync(folder).isDirectory()) return { files: [{ path: folder, shown }], withheld, left: 0 };
  const passesOver = (name: string): boolean => isPassedEntry({ name });
  const files: { path: string; shown: string }[] = [];
  let left = 0;
  for (const { path, below } of sourceFiles(folder, { guard: new PathGuard(guard), extensions: CODE, passesOver })) {
    // Withheld files are set apart first and so take no place under MAX_FILES. The loop goes on
    // past that limit to give the exact number of those left.
    if (isDenied(path)) withheld.push(prefix + below);
    else if (files.length === MAX_FILES) left++;
    else files.push({ path, shown: prefix + below });
  }
  return { files, withheld, left };
}

/**
 * Ends at 0: seven critical findings would otherwise give 100 - 105 = -5.
 */
export const calculateScore = (findings: readonly Pick<Finding, 'severity'>[]): number =>
  Math.max(
    0,
    findings.reduce((score, { severity }) => score - COSTS[severity], 100),
  );
