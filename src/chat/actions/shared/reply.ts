import { isRecord, parseJson } from '../../../base/data/shared/objects';
import { startedEnd } from '../../../base/data/shared/text';
import { withoutThoughts } from '../../models/shared/thought-filter';
import type { ChatAction } from './actions';

interface ParsedReply {
  /** As shown and stored. */
  text: string;
  /** null: none. */
  actions: ChatAction[] | null;
  emotionId: string | null;
}

const ACTION_START = '@@ACTION_START';
const ACTION_END = '@@ACTION_END';
const ACTIONS = /@@ACTION_START([\s\S]*?)@@ACTION_END/g;
/** Many models put the block into a code fence, which would stay behind as an empty box. */
const FENCED_ACTIONS = /```\w*\s*@@ACTION_START[\s\S]*?@@ACTION_END\s*```/g;
const OPEN_FENCE = /```\w*\s*$/;
const EMOTION = /@@EMOTION_START([\s\S]*?)@@EMOTION_END/g;
/** What opens something that is never shown. */
const OPENINGS = ['<think>', ACTION_START, '@@EMOTION_START'];

/** Also from inside a code fence. null: not readable. */
const readBlock = (text: string): unknown => parseJson(text.replace(/^\s*```\w*|```\s*$/g, ''));

const withoutMarkers = (text: string): string =>
  text.replace(FENCED_ACTIONS, '').replace(ACTIONS, '').replace(EMOTION, '');

/** Takes a finished reply apart into its text, the actions that it proposes, and the companion's face. */
export function parseReply(raw: string): ParsedReply {
  const spoken = withoutThoughts(raw).trim();
  const lastEmotion = readBlock([...spoken.matchAll(EMOTION)].at(-1)?.[1] ?? '');
  const actions = [...spoken.matchAll(ACTIONS)].flatMap(([, json]) => readBlock(json!)).filter(isRecord);
  return {
    text: withoutMarkers(spoken).trim(),
    actions: actions.length > 0 ? (actions as ChatAction[]) : null,
    emotionId: isRecord(lastEmotion) && typeof lastEmotion.id === 'string' ? lastEmotion.id : null,
  };
}

/** Adds the end that a model forgot, or had no budget left for, so that a whole reply shows no thought and no marker. */
export function withEnds(raw: string): string {
  const text = /^\s*<think>(?![\s\S]*<\/think>)/i.test(raw) ? `${raw}</think>` : raw;
  return text.lastIndexOf(ACTION_START) > text.lastIndexOf(ACTION_END) ? text + ACTION_END : text;
}

/** Whether a reply holds an action block that nobody can read. */
export function hasBrokenActions(raw: string): boolean {
  return [...withoutThoughts(raw).matchAll(ACTIONS)].some(([, json]) => readBlock(json!) === null);
}

/**
 * What may be seen of a reply that is still coming, or was cut off: nothing from a thought or a marker on
 * that has no end yet, nor a marker of which only the first characters have arrived.
 */
export function visibleText(soFar: string): string {
  const closed = withoutMarkers(withoutThoughts(soFar));
  const lower = closed.toLowerCase();
  const cuts = OPENINGS.map((opening) => {
    const open = lower.indexOf(opening.toLowerCase());
    return open >= 0 ? open : closed.length - startedEnd(lower, opening.toLowerCase());
  });
  const shown = closed.slice(0, Math.min(...cuts));
  return (shown === closed ? shown : shown.replace(OPEN_FENCE, '')).trim();
}
