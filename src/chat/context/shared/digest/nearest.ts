import { cutText } from '../../../../base/data/shared/text';
import { hideLogins } from '../../../../shell/log/shared/logins';
import type { Searchable } from './area';

const MOST_CHARS = 1000;
const MOST_EXCERPT = 200;
/** Of the nearest one. */
const BEST_EXCERPT = 400;
/** Of the best score: what reaches less may be there by chance. */
const LEAST_SHARE = 0.25;
/** In a message, or over a note that holds one. */
export const NAMES_LOGIN = /密码|口令|账号|password/i;

export const holdsLogin = ({ title, content }: { title: string; content: string }): boolean =>
  NAMES_LOGIN.test(`${title} ${content}`);
/** Pairs of characters that a message shares with a login that it asks for: "家里wifi是多少". */
const PAIRS_OF_LOGIN = 2;
/** A single character says little, but "花该浇了吧" shares nothing else with "浇花", nor "车停哪儿" with "车位". */
const SINGLE = 0.25;
/** These say nothing alone. */
const IN_ALL_TALK = new Set(
  '的了是我你他她它们在有和就都也还要会能不没吗呢吧啊呀么什这那哪个啥咋怎多少几来去到上下说看想给把被让从对很太最一二三人大小中天年月日号时候前后今明昨干做弄行好事过点次块元0123456789',
);
/** What was said before still counts: "那上个月呢". */
const EARLIER = 0.5;

/** A pair of neighbouring characters of the message, or a single one. */
interface Part {
  weight: number;
  isPair: boolean;
  /** How many texts hold it. */
  texts: number;
}

interface Hit {
  source: Searchable;
  text: string;
  places: number[];
  parts: Part[];
}

const WORD = /[\p{L}\p{N}]/u;

/** Capitals count as small letters. */
const codeAt = (text: string, place: number): number => {
  const code = text.charCodeAt(place);
  return code >= 65 && code <= 90 ? code + 32 : code;
};
const pairOf = (first: number, second: number): number => first * 0x10000 + second;

/** The parts of the message, newest text first, and which characters occur in it: records are long, and hold few of them. */
class Message {
  readonly parts = new Map<number, Part>();
  private readonly occurs = new Uint8Array(0x10000);

  constructor(texts: readonly string[]) {
    texts.forEach((text, age) => {
      const weight = age === 0 ? 1 : EARLIER;
      for (let place = 0; place < text.length; place++) {
        if (!WORD.test(text[place]!)) continue;
        const code = codeAt(text, place);
        this.occurs[code] = 1;
        if (!IN_ALL_TALK.has(text[place]!)) this.add(code, weight * SINGLE, false);
        if (place > 0 && WORD.test(text[place - 1]!)) this.add(pairOf(codeAt(text, place - 1), code), weight, true);
      }
    });
  }

  private add(key: number, weight: number, isPair: boolean): void {
    if (!this.parts.has(key)) this.parts.set(key, { weight, isPair, texts: 0 });
  }

  /** Tells of each part where it stands in a text. */
  find(text: string, onPart: (part: Part, place: number) => void): void {
    let before = 0;
    for (let place = 0; place < text.length; place++) {
      const code = codeAt(text, place);
      if (!this.occurs[code]) {
        before = 0;
        continue;
      }
      const single = this.parts.get(code);
      if (single) onPart(single, place);
      const pair = before && this.parts.get(pairOf(before, code));
      if (pair) onPart(pair, place - 1);
      before = code;
    }
  }
}

/**
 * The records whose words lie nearest to the message's, the best first: the rarer a shared pair of characters, the more it
 * counts. `messages`: the newest text first. Logins in them are told to whoever asks for them.
 */
export function nearest(sources: readonly Searchable[], messages: readonly string[]): string[] {
  const message = new Message(messages);
  let count = 0;
  const hits = sources.flatMap((source) => {
    const byText = new Map<string, Hit>();
    source.texts.forEach((text, place) => {
      count += 1;
      const same = byText.get(text);
      if (same) {
        same.places.push(place);
        return;
      }
      const parts = new Set<Part>();
      message.find(text, (part) => parts.add(part));
      if (parts.size === 0) return;
      for (const part of parts) part.texts += 1;
      byText.set(text, { source, text, places: [place], parts: [...parts] });
    });
    return [...byText.values()];
  });
  const worthOf = ({ weight, texts }: Part): number => weight * Math.log(1 + count / texts) ** 2;
  const scored = hits
    .map((hit) => ({ hit, score: hit.parts.reduce((sum, part) => sum + worthOf(part), 0) / lengthFactor(hit.text) }))
    .sort((a, b) => b.score - a.score);
  const least = (scored[0]?.score ?? 0) * LEAST_SHARE;
  const lines: string[] = [];
  let chars = 0;
  for (const { hit, score } of scored) {
    if (chars >= MOST_CHARS || score < least) break;
    const isAsked =
      NAMES_LOGIN.test(messages[0] ?? '') ||
      (lines.length === 0 && hit.parts.filter(({ isPair }) => isPair).length >= PAIRS_OF_LOGIN);
    const told = hit.source.tell(
      hit.places,
      excerpt(hit.text, message, worthOf, lines.length > 0 ? MOST_EXCERPT : BEST_EXCERPT),
    );
    const line = isAsked ? told : hideLogins(told);
    chars += line.length;
    lines.push(line);
  }
  return lines;
}

/** Long texts hold something of everything. */
const lengthFactor = (text: string): number => 1 + Math.log(1 + text.length / 200);

/** Of a long text what lies around the most of the message. */
function excerpt(text: string, message: Message, worthOf: (part: Part) => number, most: number): string {
  const flat = text.replace(/\s+/g, ' ').trim();
  if (flat.length <= most) return flat;
  const found: { place: number; part: Part }[] = [];
  message.find(flat, (part, place) => found.push({ place, part }));
  // What stands there twice says no more than once.
  const worth = (from: number): number => {
    const near = found.filter(({ place }) => from <= place && place < from + most / 2);
    return [...new Set(near.map(({ part }) => part))].reduce((sum, part) => sum + worthOf(part), 0);
  };
  const best = found.reduce((best, { place }) => (worth(place) > worth(best) ? place : best), 0);
  const start = Math.max(0, best - most / 4);
  return `${start > 0 ? '…' : ''}${cutText(flat.slice(start), most, '…')}`;
}
