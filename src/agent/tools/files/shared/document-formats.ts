/** What is never a plain text, by the endings of names, with the way to make one. */
const FORMATS: readonly [endings: RegExp, name: string, way: string][] = [
  [
    /\.(?:docx|docm|dotx|odt|wps|pages)$/i,
    'Word 文档',
    '用脚本生成（比如 Python 的 python-docx），或者存成 .md、.html',
  ],
  [/\.(?:xlsx|xlsm|xltx|xlsb|ods|et|numbers)$/i, 'Excel 表格', '用脚本生成（比如 Python 的 openpyxl），或者存成 .csv'],
  [/\.(?:pptx|pptm|potx|odp|dps)$/i, '演示文稿', '用脚本生成（比如 Python 的 python-pptx），或者存成 .md、.html'],
  [/\.(?:png|jpe?g|gif|webp|bmp|ico|heic|tiff?|psd)$/i, '图片', '用脚本画，或者存成 .svg'],
  [/\.(?:mp3|wav|m4a|flac|ogg|aac|mp4|mov|avi|mkv|webm)$/i, '音视频文件', '用脚本或专门的程序生成'],
  [/\.(?:zip|rar|7z|gz|tgz|tar|jar|epub)$/i, '压缩包', '先写好里面的文件，再用命令打包'],
];
/** Older programs also open texts of these kinds under such names. */
const MARKED = /\.(?:doc|xls|ppt|pdf)$/i;
const MARK = /^\s*(?:<|\{\\rtf|%PDF)/;

/** Why a text can't become a file of this name, or null. */
export function refusalOfFormat(path: string, text: string): string | null {
  const refusal = (name: string, way: string): string =>
    `${name}不能直接写成文字，那样会打不开，所以没有写。可以${way}`;
  const [, name, way] = FORMATS.find(([endings]) => endings.test(path)) ?? [];
  if (name && way) return refusal(name, way);
  return MARKED.test(path) && !MARK.test(text) && text.trim()
    ? refusal('.doc、.xls、.ppt 和 .pdf 文件', '用脚本生成，或者存成 .md、.csv、.html')
    : null;
}
