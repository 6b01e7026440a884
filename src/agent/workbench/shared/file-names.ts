// Names of files in running text. A name may be all Chinese: only blanks and punctuation end it.

const KINDS = `
  md markdown txt log pdf doc docx xls xlsx ppt pptx csv tsv epub
  htm html js mjs cjs ts tsx jsx css json py rb go rs java c cpp h hpp cs php sql sh bat ps1 vue svelte
  yml yaml toml ini conf cfg
  png jpg jpeg gif svg webp bmp ico mp3 wav ogg flac mp4 mov webm avi mkv
  zip rar 7z tar gz
`.match(/\w+/g)!;
/** The longest first: "main.cpp" isn't "main.c". */
const ENDING = `\\.(?:${KINDS.sort((a, b) => b.length - a.length).join('|')})`;
const HAS_ENDING = new RegExp(ENDING, 'i');
const FILE_ENDINGS = new RegExp(ENDING, 'gi');
const BETWEEN = '\\s"\'`*?<>|,;:!()[\\]{}，、。；：！？（）【】「」『』《》…·';
/** A colon ends a name, but for that of a drive. */
const RUN = new RegExp(`(?:[a-z]:)?(?:(?![a-z]:[\\\\/])[^${BETWEEN}])+`, 'gi');
const SHORTEST_NAME = 3;
export const LONGEST_NAME = 240;

export function isFileName(text: string): boolean {
  if (text.length < SHORTEST_NAME || text.length > LONGEST_NAME || /[\s、]/.test(text)) return false;
  return HAS_ENDING.test(text) && !/^(?:https?:\/\/|\/\/|@)|:\/\//i.test(text);
}

/** The text in pieces; those that name a file are marked. */
export function splitByFileNames(text: string): { text: string; isFile: boolean }[] {
  if (!HAS_ENDING.test(text)) return [{ text, isFile: false }];
  const pieces: { text: string; isFile: boolean }[] = [];
  let done = 0;
  for (const { 0: run, index } of text.matchAll(RUN)) {
    const ending = [...run.matchAll(FILE_ENDINGS)].findLast((found) => found.index > 0);
    const name = ending ? run.slice(0, ending.index + ending[0].length) : '';
    if (!isFileName(name)) continue;
    if (index > done) pieces.push({ text: text.slice(done, index), isFile: false });
    pieces.push({ text: name, isFile: true });
    done = index + name.length;
  }
  if (done < text.length) pieces.push({ text: text.slice(done), isFile: false });
  return pieces;
}

/** "src/a.ts:12:5", "src/a.ts#L12-L20" and "src/a.ts(12,5)" name a place in "src/a.ts". */
export const withoutLine = (name: string): string =>
  name.replace(/(?:(?::\d+(?:-\d+)?){1,2}|#L?\d+(?:-L?\d+)?|\(\d+(?:,\d+)?\))$/i, '');

/** Relative names lie in the folder that the agent works in. */
export function pathInWorkspace(name: string, workspace: string | null): string {
  const isAbsolute = /^(?:[a-z]:[\\/]|\\\\|\/)/i.test(name);
  return isAbsolute || !workspace ? name : `${workspace.replace(/[\\/]+$/, '')}/${name}`;
}
