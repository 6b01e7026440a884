import { type JsonRecord, parseJson, recordOf, recordsOf } from '../../../base/data/shared/objects';
import { asText } from '../../../base/data/shared/text';

/** The names in a service's list of its models. */
export const namesIn = (list: string): string[] =>
  recordsOf<JsonRecord>(recordOf(parseJson(list)).data)
    .map(({ id }) => asText(id))
    .filter(Boolean);

const NO_TALKER = /embed|rerank|moderat|whisper|tts|asr|speech|audio|realtime|image|video|ocr/i;

/** The names that begin most like one that the service lacks. */
export function mostAlike(name: string, names: readonly string[], count = 3): string[] {
  const alike = (other: string): number => {
    let length = 0;
    while (length < name.length && other[length]?.toLowerCase() === name[length]!.toLowerCase()) length++;
    return length;
  };
  return names
    .filter((other) => other !== name && !NO_TALKER.test(other))
    .sort((a, b) => alike(b) - alike(a))
    .slice(0, count);
}
