/*
 * Reads the settings page's HTML and the sources under `src` as plain text, and checks that
 * whatever follows 设置 → in them starts with a name from the settings' navigation.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';

test('texts that lead to a page of the settings call it as the settings do', () => {
  const source = join(import.meta.dirname, '../../..');
  const read = (file: string): string => readFileSync(join(source, file), 'utf8');
  // Either capture is undefined in each match: a button gives the text after its icon, a group its
  // heading.
  const entries = read('shell/settings/page/page.html').matchAll(/<\/svg>(\S+)\s*<\/button>|"side-group">([^<]+)/g);
  const pages = [...entries].map(([, page, group]) => page ?? group!);
  expect(pages).toContain('模型连接');

  const files = readdirSync(source, { recursive: true, encoding: 'utf8' });
  const texts = files.filter((file) => /(?<!\.test)\.(ts|html)$/.test(file)).map(read);
  // Up to twelve characters are taken, usually more than the name, so the check below compares
  // beginnings.
  const places = texts.flatMap((text) => [...text.matchAll(/设置 → (.{2,12})/g)].map(([, place]) => place!));
  // With no place found, the next check would pass on an empty list.
  expect(places).not.toEqual([]);
  expect(places.filter((place) => !pages.some((page) => place.startsWith(page)))).toEqual([]);
});
