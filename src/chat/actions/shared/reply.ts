import { isRecord, type JsonRecord } from '../../../base/data/shared/objects';
import { startedEnd } from '../../../base/data/shared/text';
import { jsonEnd, modelJson, withWholeEntries } from '../../models/shared/json-reply';
import { withoutThoughts } from '../../models/shared/thought-filter';
import { writtenCalls } from '../../models/shared/written-calls';
import type { ChatAction } from './actions';

interface ParsedReply {
  /** As shown and stored. */
  text: string;
  /** null: none. */
  actions: ChatAction[] | null;
  emotionId: string | null;
}

const MARKER = /@@(ACTION|EMOTION)_START([\s\S]*?)@@\1_END/g;
/** From a marker's start to the next one's. */
const STARTED = /@@(ACTION|EMOTION)_START(?:(?!@@(?:ACTION|EMOTION)_START)[\s\S])*/g;
/** Stands where a marker was. */
const GAP = '\0';
/** Many models put markers into a code fence, which would stay behind as an empty box. */
const EMPTY_CODE = /(`{1,3}|~{3})\w*\s*(?:\0\s*)+\1/g;
const OPEN_FENCE = /```\w*\s*$/;
/** What opens something that is never shown. */
const OPENINGS = ['<think>', '@@ACTION_START', '@@EMOTION_START', '[ACTION_START', '<tool_call', '<function_call'];

/**
 * Some models write the markers in bold, in small letters, with signs at both ends, in brackets, or with escaped
 * underscores.
 */
const LIKE_MARKER =
  /@@ ?(ACTION|EMOTION)\\?_(START|END)(?:@@(?!ACTION|EMOTION))?|[[<【]\/?(ACTION|EMOTION)\\?_(START|END)[\]>】]/;
const MARKERS = new RegExp(`\\*\\*(?:${LIKE_MARKER.source})\\*\\*|${LIKE_MARKER.source}`, 'gi');
/** Others write actions as calls of tools. */
const CALLS = /<(?:tool|function)_calls?>(?=\s*(?:```\w*\s*)?[[{<])|(?<=[\]}>`]\s*)<\/(?:tool|function)_calls?>/gi;

/** Some leave out the rest of the first marker. */
const SHORT_START = /@@ACTION(?=\s*[[{])/gi;

const plain = (raw: string): string =>
  raw
    .replace(SHORT_START, '@@ACTION_START')
    .replace(CALLS, (tag) => (tag.startsWith('</') ? '@@ACTION_END' : '@@ACTION_START'))
    .replace(MARKERS, (_, ...parts: (string | undefined)[]) => {
      const [kind, end] = parts.filter((part) => typeof part === 'string' && /^[a-z]+$/i.test(part));
      return `@@${kind}_${end}`.toUpperCase();
    });

const withoutMarkers = (text: string): string => text.replace(MARKER, GAP).replace(EMPTY_CODE, '').replaceAll(GAP, '');

/** What the markers of a kind hold. */
const heldBy = (kind: string, text: string): string[] =>
  [...text.matchAll(MARKER)].filter(([, name]) => name === kind).map(([, , json]) => json!.trim());

/** The whole ones, where a list breaks off or one of its actions can't be read: that one is null. */
function actionsIn(json: string): unknown[] {
  const all = modelJson(json);
  if (all !== null) return [all].flat();
  const start = json.indexOf('{');
  if (start < 0) return calledIn(json);
  const rest = json.slice(start);
  const length = jsonEnd(rest);
  if (length < 0) return [withWholeEntries(rest), null];
  return [modelJson(rest.slice(0, length)), ...actionsIn(rest.slice(length))];
}

const calledIn = (block: string): unknown[] =>
  writtenCalls(`<tool_call>${block}</tool_call>`, [])?.calls.map(({ name, args }) => args && { ...args, type: name }) ??
  [];

/** As the model was told to write them: some put their list, or an action's fields, into an object of its own. */
function asTaught(action: unknown): JsonRecord[] {
  if (!isRecord(action) || Object.keys(action).length === 0) return [];
  const { type = action.action, ...fields } = action;
  if (action.type === undefined) delete fields.action;
  const [[field = '', inner] = [], ...others] = Object.entries(fields);
  const isList = Array.isArray(inner) && (type === undefined || /^(?:action|operation)s$/.test(field));
  if (others.length === 0 && isList) return inner.flatMap(asTaught);
  if (others.length === 0 && isRecord(inner)) return type === undefined ? asTaught(inner) : [{ ...inner, type }];
  // A call of a tool.
  const { name, ...rest } = fields;
  if (type === undefined && typeof name === 'string' && Object.values(rest).every(isRecord))
    return asTaught({ ...rest, type: name });
  return [type === undefined ? fields : { ...fields, type }];
}

/** Takes a finished reply apart into its text, the actions that it proposes, and the companion's face. */
export function parseReply(raw: string): ParsedReply {
  const spoken = plain(withoutThoughts(raw)).trim();
  const face = modelJson(heldBy('EMOTION', spoken).at(-1) ?? '');
  // Some models write their block twice.
  const actions = [...new Set(heldBy('ACTION', spoken))].flatMap(actionsIn).flatMap(asTaught);
  return {
    text: withoutMarkers(spoken).trim(),
    actions: actions.length > 0 ? (actions as ChatAction[]) : null,
    emotionId: isRecord(face) && typeof face.id === 'string' ? face.id : null,
  };
}

/** Actions that a model has put into a code fence alone get their markers. */
export function withMarkers(raw: string, isKnown: (action: ChatAction) => boolean): string {
  if (heldBy('ACTION', withEnds(raw)).length > 0) return raw;
  return raw.replace(/```\w*\n([\s\S]*?)```/g, (code, json) => {
    const actions = actionsIn(json).flatMap(asTaught);
    return actions.length > 0 && (actions as ChatAction[]).every(isKnown) ? `@@ACTION_START${json}@@ACTION_END` : code;
  });
}

/** Adds the ends that a model forgot, or had no budget left for, so that a whole reply shows no thought and no marker. */
export function withEnds(raw: string): string {
  const text = plain(/^\s*<think>(?![\s\S]*<\/think>)/i.test(raw) ? `${raw}</think>` : raw);
  return text.replace(STARTED, (marker, kind) => {
    const [end, start] = [`@@${kind}_END`, `@@${kind}_START`];
    const rest = marker.slice(start.length);
    if (kind === 'EMOTION' && /^\s*\w+\s*$/.test(rest)) return marker + end;
    // Who speaks of markers writes none.
    if (marker.includes(end) || !/^\s*(?:```\w*\s*)?[[{<]/.test(rest)) return marker;
    const length = jsonEnd(rest);
    return length < 0 ? marker + end : start + rest.slice(0, length) + end + rest.slice(length);
  });
}

/** Whether a reply holds an action block that nobody can read whole. */
export const hasBrokenActions = (raw: string): boolean =>
  heldBy('ACTION', plain(withoutThoughts(raw))).some((json) => actionsIn(json).includes(null));

/** A reply with the actions of another one in the place of its own. */
export function withActionsOf(other: string, raw: string): string {
  const blocks = heldBy('ACTION', withEnds(other)).map((json) => `@@ACTION_START${json}@@ACTION_END`);
  const own = withEnds(raw).replace(MARKER, (marker, kind) => (kind === 'ACTION' ? '' : marker));
  return [own.trim(), ...blocks].join('\n');
}

/**
 * What may be seen of a reply that is still coming, or was cut off: nothing from a thought or a marker on
 * that has no end yet, nor a marker of which only the first characters have arrived.
 */
export function visibleText(soFar: string): string {
  const closed = withoutMarkers(plain(withoutThoughts(soFar)));
  const lower = closed.toLowerCase();
  const cuts = OPENINGS.map((opening) => {
    const open = lower.indexOf(opening.toLowerCase());
    return open >= 0 ? open : closed.length - startedEnd(lower, opening.toLowerCase());
  });
  const shown = closed.slice(0, Math.min(...cuts));
  const isInCode = shown.split('```').length % 2 === 0;
  return (isInCode ? shown.replace(OPEN_FENCE, '') : shown).trim();
}
