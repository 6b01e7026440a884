import { closeSync, openSync, readSync, statSync } from 'node:fs';
import { extname } from 'node:path';
import { compareText } from '../../../base/data/shared/text';
import { walk } from '../../../base/files/main/folder-entries';

export interface SkillFile {
  /** Relative to the skill's folder, with "/" between its parts. */
  path: string;
  size: number; // bytes; 0 when it can't be read
  /** It begins as scripts and programs do, whatever its name. Found out for packages alone. */
  isProgram?: boolean;
}

/** Nobody runs these. Whatever else there is may be a program: `.mjs`, `.command`, `.rb` ... */
const DATA_EXTENSIONS: ReadonlySet<string> = new Set(
  (
    '.md .markdown .mdx .txt .rst .adoc .tex .bib .json .jsonl .json5 .yaml .yml .toml .ini .cfg .conf .properties .csv .tsv ' +
    '.xml .xsd .dtd .html .htm .css .scss .less .svg .png .jpg .jpeg .gif .webp .avif .bmp .ico .tif .tiff .heic .psd .ai ' +
    '.pdf .doc .docx .dotx .xls .xlsx .xltx .ppt .pptx .potx .odt .ods .odp .rtf .epub .ttf .otf .woff .woff2 .eot ' +
    '.mp3 .wav .ogg .m4a .mp4 .mov .webm .srt .vtt .mmd .puml .drawio .example .ics .vcf .geojson .tmpl .tpl .template .hbs .j2 .lock .license .log .diff .patch'
  ).split(' '),
);
const MAX_NAMED = 5;

/** All files of a skill by their paths. Links are neither listed nor followed. */
export function listSkillFiles(skillDir: string): SkillFile[] {
  const files = [...walk(skillDir)].filter(({ entry }) => entry.isFile());
  return files
    .map(({ path, below }) => ({ path: below, size: sizeOf(path) }))
    .sort((a, b) => compareText(a.path, b.path));
}

function sizeOf(path: string): number {
  try {
    return statSync(path).size;
  } catch {
    return 0;
  }
}

/** The first bytes of a file, each as one character. */
export function startOf(path: string, length: number): string {
  const file = openSync(path, 'r');
  try {
    const start = Buffer.alloc(length);
    return start.toString('latin1', 0, readSync(file, start, 0, length, 0));
  } finally {
    closeSync(file);
  }
}

/** Scripts, and programs of Windows, Linux and macOS. */
export const startsAsProgram = (path: string): boolean =>
  /^(?:#!|MZ|\x7fELF|[\xce\xcf]\xfa\xed\xfe|\xca\xfe\xba\xbe)/.test(startOf(path, 4));

/** Files without an ending are such as LICENSE. */
function mayRun({ path, isProgram }: Pick<SkillFile, 'path' | 'isProgram'>): boolean {
  const ending = extname(path).toLowerCase();
  return isProgram === true || (ending !== '' && !DATA_EXTENSIONS.has(ending));
}

/** What makes a skill suspicious without asking a model; null for a pure text package. */
export function checkExecutableFiles(files: readonly Pick<SkillFile, 'path' | 'isProgram'>[]): string | null {
  const found = files.filter(mayRun).map(({ path }) => path);
  if (found.length === 0) return null;
  const more = found.length > MAX_NAMED ? ` 等 ${found.length} 个` : '';
  return `附带可执行/脚本文件：${found.slice(0, MAX_NAMED).join('、')}${more}（Lorwen技能应为纯提示词文件）`;
}
