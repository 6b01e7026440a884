import { plainText } from '../../../../base/data/shared/sayings';
import { changeUserText, readUserText } from '../../../../base/files/main/user-text';
import { changedLines, withoutClauses } from '../../shared/clauses';
import { holds, pairsOf, placeIn, shareIn } from '../../shared/tokenize';
import { getPaths } from './files';

const MAX_PIN_CHARS = 200;
export const MAX_PINNED_LINES = 50;
const MAX_CANDIDATES = 20;
/** How much of what is to be forgotten a clause has to say: "用户在杭州" is little of "用户在杭州做前端". */
const MOST = 0.5;
/** Without "用户" in front, shorter texts stand for anything. */
const MIN_FACT = 4;

export const normalizePinText = (text: string): string => text.replace(/\s+/g, ' ').trim();

/** Texts that differ only in blanks tell the same. */
const pinDedupKey = (text: string): string => normalizePinText(text).replace(/\s/g, '');

const PIN = /^\s*- +(?=\S)/;

const linesOf = (memoryDir: string): string[] => (readUserText(getPaths(memoryDir).pinned) ?? '').split(/\r?\n/);
const pinsIn = (lines: readonly string[]): string[] =>
  lines.filter((line) => PIN.test(line)).map((line) => line.replace(PIN, '').trim());

/** The facts that were pinned. The user may have written other lines beside them. */
export const readPinnedLines = (memoryDir: string): string[] => pinsIn(linesOf(memoryDir));

type PinResult =
  { ok: true; total: number } | { ok: false; total?: number; duplicate?: true; full?: true; error?: string };

/** Keeps a fact for good. */
export function addPinned(memoryDir: string, content: string): PinResult {
  const text = normalizePinText(content);
  if (!text) return { ok: false, error: '内容为空' };
  if (text.length > MAX_PIN_CHARS) {
    const error = `这条有 ${text.length} 字，没有记下：一条永久记忆最多 ${MAX_PIN_CHARS} 字，请写短一些，或者分成几条`;
    return { ok: false, error };
  }
  const lines = linesOf(memoryDir);
  const total = pinsIn(lines).length;
  if (lines.some((line) => pinDedupKey(line.replace(PIN, '')) === pinDedupKey(text)))
    return { ok: false, duplicate: true, total };
  if (total >= MAX_PINNED_LINES) return { ok: false, full: true, total };
  changeUserText(getPaths(memoryDir).pinned, (before) => `${before.replace(/[^\n]$/, '$&\n')}- ${text}\n`);
  return { ok: true, total: total + 1 };
}

/** What is to be forgotten, also when it is the line of a list. */
export const wantedIn = (query: string): string => plainText(query.replace(PIN, ''));

/** Whether a statement is the one that is asked for: one of them holds the other. */
const isMeant = (text: string, wanted: string): boolean => holds(text, wanted) || holds(wanted, text);

/** Turns what follows into its contrary. */
const NOT = /(?:[不没未非无]|(?<!特)别)$/;

/** "用户不喜欢咖啡", where "喜欢咖啡" is looked for. */
const isContrary = (text: string, wanted: string): boolean =>
  holds(text, wanted) && NOT.test(text.slice(0, placeIn(text, wanted)));

const bareClause = (clause: string): string => plainText(clause).replace(/[，。；！？,.;!?]+$/, '');

/** Whether a clause of a longer text says what is to be forgotten: also as "用户说自己…", or below a heading. */
export function saysWanted(clause: string, wanted: string): boolean {
  const text = bareClause(clause);
  const saysMost = holds(text, wanted) || shareIn(pairsOf(text), pairsOf(wanted)) >= MOST;
  if (saysMost && isMeant(text, wanted)) return true;
  const fact = wanted.replace(/^用户/, '');
  return fact.length >= MIN_FACT && holds(text, fact) && !isContrary(text, fact);
}

/** A text without the clauses that say what is to be forgotten, which may be several of them. */
export const withoutWanted = (text: string, wanted: string, isSaid = saysWanted): string =>
  withoutClauses(
    text,
    (clause, line) => isSaid(clause, wanted) || (holds(plainText(line), wanted) && holds(wanted, bareClause(clause))),
  );

/** Forgets every fact that holds the words, or that the words hold, and nothing else that stands beside it. */
export function removePinned(
  memoryDir: string,
  query: string,
): { gone: string[]; remaining: number; candidates?: string[]; left?: string[] } {
  const wanted = wantedIn(query);
  const lines = linesOf(memoryDir);
  const pins = pinsIn(lines);
  const meant = pins.filter((pin) => isMeant(plainText(pin), wanted));
  // Where both were pinned, only the one that is asked for goes.
  const plain = meant.filter((pin) => !isContrary(plainText(pin), wanted));
  const asked = plain.length > 0 ? plain : meant;
  const rest = lines.flatMap((line) => {
    if (!wanted || !line.trim()) return line;
    if (!PIN.test(line)) return withoutWanted(line, wanted) || [];
    if (!asked.includes(line.replace(PIN, '').trim())) return line;
    const shortened = withoutWanted(line, wanted, (clause) => holds(bareClause(clause), wanted));
    return shortened === line ? [] : shortened || [];
  });
  const { gone, left } = changedLines(lines, rest);
  if (gone.length === 0) return { gone, remaining: pins.length, candidates: pins.slice(0, MAX_CANDIDATES) };
  changeUserText(getPaths(memoryDir).pinned, () => rest.join('\n'));
  return { gone, remaining: pinsIn(rest).length, left };
}
