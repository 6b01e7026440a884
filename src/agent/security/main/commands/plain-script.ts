/** Names that scripts may use without anybody having to ask what they do: they compute, print, and read what they name. */
const PLAIN_NAMES = new Set(
  [
    'import from as for in if else and or not is lambda def return const let var function of new typeof undefined null true false',
    'None True False print len sum min max sorted range int float str bool list dict set tuple abs round enumerate zip map filter any all',
    'json load loads dump dumps indent ensure_ascii csv reader DictReader sys version version_info stdin stdout argv platform math pi sqrt',
    'datetime date today now time timedelta days strftime isoformat random randint choice uuid uuid4 hashlib md5 sha256 hexdigest encode',
    'decode base64 b64encode b64decode re findall split strip join lower upper startswith endswith items keys values get append',
    'pd pandas read_csv read_excel read_json describe head tail info shape columns mean encoding utf8 utf',
    'console log error process JSON parse stringify Math Date Object entries length slice trim toFixed toString toISOString Number String',
    'require readFileSync fs',
  ]
    .join(' ')
    .split(' '),
);

/** They open a file by a name that must stand there as it is. */
const OPENS = /\b(?:open|require|readFileSync|read_csv|read_excel|read_json)\b(?!\s*\(\s*(['"])[^'"\\{}$]*\1\s*[,)])/;
/** Texts that are put together. */
const COMPOSED = /['"]\s*[+%'"]|[+%]\s*['"]/;

/** Whether a script in a line only reads files that it names. Whatever isn't known is taken for more. */
export function isPlainScript(script: string): boolean {
  const opened = script.replace(/\bopen(?=\s*\()/g, 'readFileSync');
  if (/^\s*import (\w+);?\s*print\(\1\.__version__\)\s*$/.test(script)) return true;
  if (OPENS.test(opened) || COMPOSED.test(script)) return false;
  const names = opened.replace(/(['"])[^'"\\{}$`]*\1/g, ' ').match(/[^\W\d]\w*/gu) ?? [];
  return names.every((name) => name.length === 1 || PLAIN_NAMES.has(name));
}
