import { isRecord } from '../../../base/data/shared/objects';
import { cutText } from '../../../base/data/shared/text';
import type { ChatAction } from '../shared/actions';
import { textOf } from '../shared/fields';
import { readable } from './kinds/kind';

const WORDS_LENGTH = 80;

const leaves = (value: unknown): string[] =>
  Array.isArray(value) || isRecord(value) ? Object.values(value).flatMap(leaves) : [textOf(value)];

/** An action that can't be done, in the model's own words, without the names that only the protocol knows. */
export function wordsOf({ type: _, ...fields }: ChatAction): string {
  const words = leaves(fields).filter((word) => /[^\w-]|^\d/.test(word));
  return cutText(words.map(readable).join(' · '), WORDS_LENGTH, '…');
}
