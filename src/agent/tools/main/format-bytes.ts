/*
 * Writes a byte count in the largest fitting unit, from B to TB.
 */
import { roundTo } from '../../../base/data/shared/numbers';

const UNITS = ['B', 'KB', 'MB', 'GB', 'TB'];

/** "1.5 KB", as models read it. */
export function formatBytes(bytes: number): string {
  // 1536 has a logarithm of about 10.58, which gives unit 1 and "1.5 KB". Zero has no finite
  // logarithm and stays in B.
  const unit = bytes > 0 ? Math.min(Math.floor(Math.log2(bytes) / 10), UNITS.length - 1) : 0;
  return `${roundTo(bytes / 1024 ** unit, 2)} ${UNITS[unit]}`;
}
