const BULLET = /^\s*(?:[-*•]\s+|\d+[.、]\s*)?/;
const ENDS = /(?<=[，。；：！？;!?])|(?<=[,.:])(?=\s)/;
/** What only leads to something that is gone. */
const LOOSE_END = /[^，,；;。！!？?]*[：:]\s*$|[，,；;\s]+$/;

/** A text without the clauses that are found; a line of which nothing stays goes as a whole. */
export function withoutClauses(text: string, isFound: (clause: string, line: string) => boolean): string {
  const shortened = (line: string): string[] => {
    const bullet = BULLET.exec(line)![0];
    const clauses = line.slice(bullet.length).split(ENDS);
    const kept = clauses.filter((clause) => !isFound(clause, line));
    if (kept.length === clauses.length) return [line];
    const rest = kept.join('').replace(LOOSE_END, '').replace(LOOSE_END, '').trim();
    return rest ? [bullet + rest] : [];
  };
  return text.split('\n').flatMap(shortened).join('\n');
}

/** The lines that were shortened or removed, and what has stayed of them. */
export const changedLines = (before: readonly string[], after: readonly string[]) => ({
  gone: before.filter((line) => !after.includes(line)),
  left: after.filter((line) => !before.includes(line)),
});
