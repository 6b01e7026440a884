/*
 * Picks an emoji for a file by its extension, with one for folders.
 */
import { ownValue } from '../../../base/data/shared/objects';

const ICONS: Record<string, string> = {
  js: '📜',
  json: '📋',
  html: '🌐',
  css: '🎨',
  md: '📝',
  png: '🖼️',
  jpg: '🖼️',
  jpeg: '🖼️',
  gif: '🖼️',
  svg: '🖼️',
  pdf: '📕',
  zip: '📦',
  rar: '📦',
};

export function fileIcon({ name, isDirectory }: { name: string; isDirectory: boolean }): string {
  if (isDirectory) return '📁';
  // Without a dot the whole name is looked up, so "README" gets the plain page.
  return ownValue(ICONS, name.split('.').at(-1)!.toLowerCase()) ?? '📄';
}
