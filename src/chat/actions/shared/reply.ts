import { isRecord } from '../../../base/data/shared/objects';
import type { ChatAction } from './actions';

export interface ParsedReply {
  /** As shown and stored. */
  text: string;
  /** null: none. */
  actions: ChatAction[] | null;
  emotionId: string | null;
}

const THINKING = /<think>[\s\S]*?<\/think>/gi;
const ACTIONS = /@@ACTION_START([\s\S]*?)@@ACTION_END/g;
const EMOTION = /@@EMOTION_START([\s\S]*?)@@EMOTION_END/g;
/** What opens something that is never shown. */
const OPENINGS = ['<think>', '@@ACTION_START', '@@EMOTION_START'];

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text.trim());
  } catch {
    return null;
  }
}

/** Takes a finished reply apart into its text, the actions that it proposes, and the companion's face. */
export function parseReply(raw: string): ParsedReply {
  const spoken = raw.replace(THINKING, '').trim();
  const lastEmotion = parseJson([...spoken.matchAll(EMOTION)].at(-1)?.[1] ?? '');
  const actions = [...spoken.matchAll(ACTIONS)].flatMap(([, json]) => parseJson(json!)).filter(isRecord);
  return {
    text: spoken.replace(ACTIONS, '').replace(EMOTION, '').trim(),
    actions: actions.length > 0 ? (actions as ChatAction[]) : null,
    emotionId: isRecord(lastEmotion) && typeof lastEmotion.id === 'string' ? lastEmotion.id : null,
  };
}

/**
 * What may be seen of a reply that is still coming, or was cut off: nothing from a thought or a marker on
 * that has no end yet, nor a marker of which only the first characters have arrived.
 */
export function visibleText(soFar: string): string {
  const closed = soFar.replace(THINKING, '').replace(ACTIONS, '').replace(EMOTION, '');
  const lower = closed.toLowerCase();
  const cuts = OPENINGS.map((opening) => {
    const open = lower.indexOf(opening.toLowerCase());
    return open >= 0 ? open : closed.length - arrivedPart(lower, opening.toLowerCase());
  });
  return closed.slice(0, Math.min(...cuts)).trim();
}

/** How many of the marker's first characters the text ends with. */
function arrivedPart(text: string, marker: string): number {
  for (let length = marker.length - 1; length > 0; length--) if (text.endsWith(marker.slice(0, length))) return length;
  return 0;
}
