const COMMENT = /\/\/[^\n]*|\/\*[\s\S]*?\*\//.source;
const TEXT = /"(?:[^"\\\n]|\\[\s\S])*"|'(?:[^'\\\n]|\\[\s\S])*'/.source;
const TEMPLATE = /`(?:[^`\\]|\\[\s\S])*`/.source;
/** A slash begins one where no value stands before it. */
const PATTERN = /(?<=(?:^|[(,=:[!&|?{};\n]|\breturn)\s*)\/(?![*/])(?:[^/\\[\n]|\\.|\[(?:[^\]\\\n]|\\.)*\])+\//.source;
const PART = new RegExp([COMMENT, TEXT, TEMPLATE, PATTERN].join('|'), 'g');

/** What code says right before the name of what it loads. */
const CALL = /(?<![\w.$])(?:require(?:\.resolve)?|import)\s*\(\s*$/i;
const STATEMENT = /(?:^|[;\n{}])\s*(?:import|export)\b(?:[^;=()]*\bfrom)?\s*$/i;
const MAX_STATEMENT = 5000; // characters

/** What a file loads, each time it does, as the code names it. What stands in texts and comments isn't code. */
export function importsIn(text: string): string[] {
  const found: string[] = [];
  let code = '';
  let end = 0;
  for (const { 0: part, index } of text.matchAll(PART)) {
    code = (code + text.slice(end, index)).slice(-MAX_STATEMENT);
    end = index + part.length;
    const isComment = part.startsWith('//') || part.startsWith('/*');
    if (isComment) continue;
    if (/^["']/.test(part) && (CALL.test(code) || STATEMENT.test(code))) found.push(part.slice(1, -1));
    code += '""';
  }
  return found;
}
