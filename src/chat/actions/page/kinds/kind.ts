import { localDateStr } from '../../../../base/data/shared/dates';
import { dayName, dayText, monthText } from '../../../../base/data/shared/day-names';
import type { JsonRecord } from '../../../../base/data/shared/objects';
import { cutText } from '../../../../base/data/shared/text';
import type { DataArea, Day } from '../../../../shell/store/shared/records';
import type { ChatAction } from '../../shared/actions';

/** A record that an action changes or removes, as it is now. */
export interface Target {
  id: string;
  name: string;
  record: object;
}

/**
 * The id of a record that an action is to make. It is fixed before anything is written: whoever was interrupted makes
 * nothing twice. undefined: the feature draws one.
 */
export type IdOf = (prefix: string, place?: number) => string | undefined;

/** What an action will do, as its fields and the user's records say now. */
export interface Plan {
  /** For the card: one line, and what that doesn't tell. */
  line: string;
  details?: readonly (string | false | undefined)[];
  /** The whole of a text that the line only begins. */
  text?: string;
  /** What of the action stays undone, and why. */
  leftOut?: readonly string[];
  /** It is done to these alone, and only as long as they are what the card showed. */
  targets?: readonly Target[];
  /** Not all targets are meant: the user ticks those that are. */
  isOpen?: boolean;
  /** Fields with which the action leads to the same result also when it is done once more. */
  settled?: JsonRecord;
  /**
   * Looks at the records as they are then: an earlier action of the card may have changed the same one. A `Refusal`, or
   * any other error, means that it wasn't done.
   */
  act: (idOf: IdOf) => void;
}

/** Whether the user lets the model read an area. */
export type Allows = (area: DataArea) => boolean;

/** All about one kind of action that a reply can propose. */
export interface ActionKind {
  /** What the card calls it. */
  label: string;
  /** How the model is told of its fields; names out of the user's records only where it may read them. */
  fields: string | ((allows: Allows) => string);
  /** The area that the model must know to fill in the fields: without it, it isn't told of the action. */
  needs?: DataArea;
  /** It may be about what an earlier action of the same card makes. */
  follows?: true;
  /**
   * The only reader of the fields, for the card and for the deed. A `Refusal`: it can't be done. `now` is when the action
   * was proposed: a card that is confirmed after midnight still writes the day that it shows.
   */
  plan: (action: ChatAction, now: Date) => Plan;
}

/** The beginning of a text behind `before`, and all of it where that leaves something out. */
export function opening(text: string, max: number, before = ''): Pick<Plan, 'line' | 'text'> {
  return { line: before + cutText(text, max, '…'), ...(text.length > max && { text }) };
}

export const targetsOf = <T extends { id: string }>(records: readonly T[], nameOf: (record: T) => string): Target[] =>
  records.map((record) => ({ id: record.id, name: nameOf(record), record }));

/** What an action reaches: named in the line where it is one record; of more, the line has the word that means them. */
export function reached(targets: readonly Target[], word: string, line: (name: string) => string) {
  return { line: line(targets.length === 1 ? targets[0]!.name : word || `${targets.length} 条`), targets };
}

/** A day that an action writes. "今天" is the day of the proposal, like all that the chat says around it. */
export const spoken = (day: Day, now: Date): string => dayName(day, localDateStr(now));

/** "2026-12" and "2026-12-14", as models write them, become "12月" and "12月14日"; any other text stays. */
export const readable = (text: string): string =>
  /^\d{4}-(?:0[1-9]|1[0-2])$/.test(text) ? monthText(text, localDateStr()) : dayText(text);

export const before = (old: string): string => `原来：${old || '（空的）'}`;
