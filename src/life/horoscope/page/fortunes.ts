/*
 * Gives a day's fortune for a sign, taken from the store, written by the background model or drawn
 * from the local pools. A caller looks with `cachedFortune` first and turns to `makeFortune` when
 * that gives null. `makeFortune` tries the model, falls back to the pools and stores what came
 * out, so the next look finds it. Requests under way are shared through `running`.
 */
import { errorMessage } from '../../../base/data/shared/objects';
import { UserRecords } from '../../../chat/context/shared/user-records';
import { DEFAULT_PERMISSIONS } from '../../../chat/models/shared/permissions';
import { modules } from '../../../shell/modules/page/modules';
import { keep } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { Day, FortuneEntry } from '../../../shell/store/shared/records';
import { isWhole, localFortune, normalizeFortune, parseFortuneJSON } from '../shared/fortune';
import { buildContext, buildPrompt } from '../shared/prompt';
import type { SignInfo } from '../shared/signs';

/**
 * Goes behind the same prompt for the second try, after an answer without a usable object.
 */
const ONCE_MORE = '\n\n注意：上一次输出无法解析，请严格只输出 JSON 对象本身。';

/** Requests under way, by day and sign. */
const running = new Map<string, Promise<FortuneEntry>>();

/** The day's text, when there is one. The one from the pools counts only while no model is set. */
export function cachedFortune(date: Day, { key }: SignInfo): FortuneEntry | null {
  const stored = Store.load('zodiacFortune');
  // The store holds the signs of a single date, so yesterday's entries count as none.
  const entry = stored?.date === date ? stored.entries?.[key] : undefined;
  // A local entry stops counting as soon as a model is set, and the model is then asked for the
  // same day.
  return isWhole(entry) && (entry.source === 'ai' || !modules.backgroundModel?.()) ? entry : null;
}

function cache(date: Day, { key }: SignInfo, entry: FortuneEntry): void {
  const stored = Store.load('zodiacFortune');
  // Other signs of the same day are kept; those of another date are dropped with the overwrite.
  const others = stored?.date === date ? stored.entries : {};
  void keep({ zodiacFortune: { date, entries: { ...others, [key]: entry } } });
}

const ask = async (prompt: string): Promise<object | null> =>
  parseFortuneJSON(
    (await modules.askBackgroundModel?.({
      messages: [{ role: 'user', content: prompt }],
      temperature: 0.8,
      maxTokens: 1500,
      timeoutMs: 30_000,
    })) ?? '',
  );

async function writtenFortune(date: Day, sign: SignInfo): Promise<FortuneEntry | null> {
  if (!modules.backgroundModel?.()) return null;
  try {
    const permissions = modules.getAIConfig?.().permissions ?? DEFAULT_PERMISSIONS;
    const context = buildContext(new UserRecords(Store.load, new Date(), permissions));
    const prompt = buildPrompt(date, sign, context);
    // Two requests at most: an unreadable answer is worth a second one, while a thrown error goes
    // straight to the pools.
    const answer = (await ask(prompt)) ?? (await ask(prompt + ONCE_MORE));
    return normalizeFortune(answer, date, sign.key, context.level);
  } catch (error) {
    console.warn('[zodiac] AI 生成失败，落本地文案池:', errorMessage(error));
    return null;
  }
}

/** Always gives one; whoever asks meanwhile gets the same. */
export function makeFortune(date: Day, sign: SignInfo): Promise<FortuneEntry> {
  const name = `${date}|${sign.key}`;
  const known = running.get(name);
  if (known) return known;
  const making = writtenFortune(date, sign).then((written) => {
    const entry = written ?? localFortune(date, sign.key);
    cache(date, sign, entry);
    running.delete(name);
    return entry;
  });
  // `then` callbacks run later than this line, so the deletion above cannot come before the entry
  // is set.
  running.set(name, making);
  return making;
}
