// Models like to strew emoji over what they write: "🚀 快速开始", "完成！🎉". Those that say something stay.

const EMOJI = '(?:\\p{Emoji_Presentation}|\\p{ExtPict}\\uFE0F)[\\p{EMod}\\uFE0F]*';
/** Flags are pairs, and a family is several joined ones. */
const RUNS = new RegExp(`(?:(?<! ) *${EMOJI}(?:\\u200D${EMOJI})*)+`, 'gu');
/** Done, failed, mind this, the stars of a rating, the colours of a traffic light. */
const TELLS = /[✅❌❎✔✖☑⚠❗❓⛔🚫⭕⭐➕➖🔴🟠🟡🟢🔵🟣🟤⚫⚪🟥🟧🟨🟩🟦🟪🟫⬛⬜]/u;
const SENTENCE_ENDS = '。！？.!?~～…';

/** A block of text without decoration. A zero character stands for each one that goes: the rest keeps its place. */
export function blankDecoration(text: string): string {
  // Before a text, or between its sentences. Behind a word it is a part of what is said.
  const isAside = (index: number): boolean => SENTENCE_ENDS.includes(text.slice(0, index).trimEnd().at(-1) ?? '');
  const saysAll = !text.replace(RUNS, '').trim();
  if (saysAll || ![...text.matchAll(RUNS)].every(({ index }) => isAside(index))) return text;
  return text.replace(RUNS, (run) => (TELLS.test(run) ? run : '\0'.repeat(run.length)));
}
