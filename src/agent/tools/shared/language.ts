/*
 * Finds a highlighting name for a path by looking up what follows its last dot in lower case, with
 * "text" for an ending that the table lacks.
 */
import { ownValue } from '../../../base/data/shared/objects';

/**
 * A bare name without a dot is its own ending: "go" gives "go".
 */
const LANGUAGES: Readonly<Record<string, string>> = {
  js: 'javascript',
  mjs: 'javascript',
  cjs: 'javascript',
  jsx: 'javascript',
  ts: 'typescript',
  tsx: 'typescript',
  json: 'json',
  html: 'html',
  css: 'css',
  vue: 'vue',
  xml: 'xml',
  md: 'markdown',
  markdown: 'markdown',
  py: 'python',
  java: 'java',
  go: 'go',
  rs: 'rust',
  c: 'c',
  cpp: 'cpp',
  sh: 'bash',
  bash: 'bash',
  yml: 'yaml',
  yaml: 'yaml',
};

/** Of a file, by its ending. */
export const languageOf = (path: string): string =>
  ownValue(LANGUAGES, path.split('.').at(-1)!.toLowerCase()) ?? 'text';
