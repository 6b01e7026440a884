import type { JsonRecord } from '../../../base/data/shared/objects';
import { cutText } from '../../../base/data/shared/text';
import { objectsIn, plainText, unfenced } from '../../../chat/models/shared/json-reply';
import type { ReflectionPoint } from '../../../shell/store/shared/records';

const POINT_LENGTH = 30;

/** What models call the two kinds of points. */
const NAMES = { good: '做得好|good|优点|收获', bad: '不足|bad|改进|遗憾' } as const;
const KINDS = ['good', 'bad'] as const;

/** What went well on a day and what fell short, as the model sees it; also from an answer in plain sentences. */
export function parseReflectionList(answer: string): ReflectionPoint[] {
  const points =
    objectsIn(answer)?.flatMap(pointsOf) ?? unfenced(answer).split('\n').map(plainText).flatMap(pointsInLine);
  return points
    .map(({ type, text }) => ({ type, text: cutText(plainText(text), POINT_LENGTH) }))
    .filter(({ text }) => text !== '');
}

function pointsOf({ type, text }: JsonRecord): ReflectionPoint[] {
  const kind = KINDS.find((name) => new RegExp(`^(?:${NAMES[name]})$`, 'i').test(plainText(type)));
  return kind ? [{ type: kind, text: String(text ?? '') }] : [];
}

const pointsInLine = (line: string): ReflectionPoint[] =>
  KINDS.flatMap((type) => {
    const text = new RegExp(`(?:${NAMES[type]})[:：]\\s*(.+)`, 'i').exec(line)?.[1];
    return text ? [{ type, text }] : [];
  });
