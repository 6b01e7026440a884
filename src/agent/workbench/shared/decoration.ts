// Models like to strew emoji over what they write. Those that say something stay.

const EMOJI = '(?:\\p{Emoji_Presentation}|\\p{ExtPict}\\uFE0F)[\\p{EMod}\\uFE0F]*';
/** Flags are pairs, and a family is several joined ones. */
const RUNS = new RegExp(` *(?:${EMOJI}(?:\\u200D${EMOJI})*)+`, 'gu');
/** Done, failed, mind this, the stars of a rating, the colours of a traffic light. */
const TELLS = /[✅❌❎✔✖☑⚠❗❓⛔🚫⭕⭐➕➖🔴🟠🟡🟢🔵🟣🟤⚫⚪🟥🟧🟨🟩🟦🟪🟫⬛⬜]/u;
/** "心情：😊", "换成「🗑️」" */
const INTRODUCED = /[:：=「『“"'(（[【|/]$/;
const LETTER = /[\p{L}\p{N}]/u;

/** A block of text without decoration. A zero character stands for each one that goes: the rest keeps its place. */
export function blankDecoration(text: string): string {
  const before = (index: number): string => text.slice(0, index).trimEnd();
  // "中国 🇨🇳 日本 🇯🇵": where one stands between words, all belong to them.
  const belong = [...text.matchAll(RUNS)].some(
    ({ 0: run, index }) =>
      LETTER.test(before(index).at(-1) ?? '') && LETTER.test(text.slice(index + run.length).trimStart()[0] ?? ''),
  );
  if (belong || !text.replace(RUNS, '').trim()) return text;
  return text.replace(RUNS, (run, index: number) =>
    TELLS.test(run) || INTRODUCED.test(before(index)) ? run : '\0'.repeat(run.length),
  );
}
