import { cutText } from '../../../base/data/shared/text';

const RECORD_LENGTH = 30;

/**
 * What a button in a row is called by whoever hears the page, such as "删除「交房租」": a list of many times "删除" tells
 * nobody which one is meant. For its `aria-label`, behind the words that are seen on it.
 */
export function nameInRow(act: string, record: string): string {
  const line = record.trim().split('\n', 1)[0]!;
  return line ? `${act}「${cutText(line, RECORD_LENGTH, '…')}」` : act;
}
