/** What can be searched for in a text: runs of kana, Chinese and Hangul, and ASCII words. */
const RUNS = /([\u3040-\u30ff\u3400-\u9fff\uac00-\ud7af\uf900-\ufaff]+)|\w+/g;

/** ASCII words in lower case; of a wide run each character and each pair, since no blanks part its words. */
export function tokenize(text: string): string[] {
  return [...text.matchAll(RUNS)].flatMap(([run, wide]) => {
    if (!wide) return run.toLowerCase();
    const units = wide.split('');
    return [...units, ...units.slice(1).map((unit, i) => units[i]! + unit)];
  });
}
