import { type Random, randomText } from '../../../base/data/shared/ids';
import { isRecord, recordsOf } from '../../../base/data/shared/objects';
import type { BlueprintChapter, LifeDesignMessage, LifeDesignSession, Ms } from '../../../shell/store/shared/records';
import { BLUEPRINT_CHAPTERS, chapterText } from './chapters';

/** Characters of one model turn's messages, and how many are sent however long they are. */
const TURN_BUDGET = 24_000;
const ALWAYS_SENT = 12;
const DIGEST_LENGTH = 30_000;
const LEFT_OUT = '\n\n……（中间部分对话略）……\n\n';

export function createSession(now: Ms = Date.now(), random?: Random): LifeDesignSession {
  const id = `ld_${now}_${randomText(6, random)}`;
  return { id, createdAt: now, updatedAt: now, stage: 'design', messages: [], blueprint: null };
}

export type Turn = Pick<LifeDesignMessage, 'role' | 'content'>;
export type Said = Pick<LifeDesignMessage, 'role' | 'content' | 'kind'> & Partial<Pick<LifeDesignMessage, 'id'>>;

export const newMessageId = (now: Ms = Date.now()): string => `ldm_${now}_${randomText(6)}`;

/** With what was said now. A message whose id is known is replaced: more of it has come. */
export function withMessage(session: LifeDesignSession, said: Said, now: Ms = Date.now()): LifeDesignSession {
  const message: LifeDesignMessage = { id: newMessageId(now), ...said, ts: now };
  const before = recordsOf<LifeDesignMessage>(session.messages);
  const isKnown = before.some(({ id }) => id === message.id);
  const messages = isKnown ? before.map((known) => (known.id === message.id ? message : known)) : [...before, message];
  return { ...session, updatedAt: now, messages };
}

/** What was said, oldest first; entries that nobody can read are left out. */
export function messagesOf(session: LifeDesignSession | null | undefined): LifeDesignMessage[] {
  return recordsOf<LifeDesignMessage>(session?.messages).filter(({ role }) => role === 'user' || role === 'assistant');
}

/** What the user has told of themselves so far. */
export const toldIn = (session: LifeDesignSession | null): string[] =>
  messagesOf(session).flatMap(({ role, content }) => (role === 'user' ? content : []));

/** Fewer answers make no blueprint: the models would invent the rest. */
const ENOUGH_ANSWERS = 6;

/** What to ask the user before a blueprint is written that may be none of their wish; "" for nothing. */
export function doubtBeforeBlueprint(session: LifeDesignSession): string {
  if (session.stage === 'done') return '要重新写一份蓝图吗？原来那份会留在档案里。';
  const isEarly = session.blueprint === null && toldIn(session).length < ENOUGH_ANSWERS;
  return isEarly
    ? '蓝图是从你说的话里写出来的，现在才聊了个开头，写出来会很空。还是现在就写吗？点「取消」就接着聊。'
    : '';
}

/** The newest messages that fit into one turn, oldest first. The first that doesn't fit ends them. */
export function buildAPIMessages(session: LifeDesignSession | null, budget = TURN_BUDGET): Turn[] {
  const turns: Turn[] = [];
  let length = 0;
  for (const { role, content = '' } of messagesOf(session).reverse()) {
    length += content.length;
    if (turns.length >= ALWAYS_SENT && length > budget) break;
    turns.unshift({ role, content });
  }
  return turns;
}

/** The conversation that the chapters are written from. A long one keeps its first worries and its last conclusions. */
export function buildDigest(session: LifeDesignSession | null, cap = DIGEST_LENGTH): string {
  const text = messagesOf(session)
    .filter(({ kind }) => kind !== 'chapter')
    .map(({ role, content }) => `${role === 'user' ? '用户' : 'Lorwen'}：${content}`)
    .join('\n\n');
  if (text.length <= cap) return text;
  const half = Math.floor(cap / 2);
  return text.slice(0, half) + LEFT_OUT + text.slice(-half);
}

export const writtenChapters = (session: LifeDesignSession): BlueprintChapter[] =>
  recordsOf<BlueprintChapter>(session.blueprint?.chapters);

/** How many chapters are still to be written; 0 for a finished blueprint. */
export function missingChapters(session: LifeDesignSession): number {
  if (isRecord(session.blueprint) && session.blueprint.finishedAt) return 0;
  return Math.max(0, BLUEPRINT_CHAPTERS.length - writtenChapters(session).length);
}

/** Writing has begun and didn't come to its end. */
export const isInterrupted = (session: LifeDesignSession): boolean =>
  session.stage === 'blueprint' && session.blueprint !== null && missingChapters(session) > 0;

const GO_ON = /^(?:继续(?:写|蓝图)?|接着写?)[。！!～~\s]*$/;

/** "继续！": the next chapter, without asking the model what that means. */
export const asksToGoOn = (text: string): boolean => GO_ON.test(text.trim());

/** With a chapter more, as a record and as a message. The last one finishes the blueprint. */
export function withChapter(session: LifeDesignSession, content: string, now: Ms = Date.now()): LifeDesignSession {
  const written = writtenChapters(session);
  const index = written.length;
  const chapter = { index, title: BLUEPRINT_CHAPTERS[index]!.title, content };
  const chapters = [...written, chapter];
  const isLast = chapters.length === BLUEPRINT_CHAPTERS.length;
  const said: Said = { role: 'assistant', content: chapterText(chapter), kind: 'chapter' };
  return {
    ...withMessage(session, said, now),
    stage: isLast ? 'done' : 'blueprint',
    blueprint: { chapters, startedAt: session.blueprint?.startedAt ?? now, finishedAt: isLast ? now : null },
  };
}
