import { isRecord } from '../../../base/data/shared/objects';
import { keyInfo } from '../../../shell/store/shared/keys';

/** An empty text, list or record, and what consists of nothing else. */
export function saysNothing(value: unknown): boolean {
  if (typeof value === 'string') return value.trim() === '';
  return value == null || (typeof value === 'object' && Object.values(value).every(saysNothing));
}

/** How much it would cost to lose a value: a service without its address is a form that nobody has filled in. */
function weightOf(key: string, value: unknown): number {
  if (!keyInfo(key).blankedInExports || !isRecord(value)) return saysNothing(value) ? 0 : 1;
  const { apiKey, baseUrl, model } = value;
  return saysNothing(apiKey) ? (saysNothing([baseUrl, model]) ? 0 : 1) : 2;
}

/**
 * Where two devices meet for the first time, one may have stored nothing but its defaults, and later than the other wrote.
 * Which side's value stays for that; null: their times decide.
 */
export function fullerSide(key: string, local: unknown, remote: unknown): 'local' | 'remote' | null {
  const [ours, theirs] = [weightOf(key, local), weightOf(key, remote)];
  return ours === theirs ? null : ours > theirs ? 'local' : 'remote';
}
