// @vitest-environment jsdom
import { readdirSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { CONTENT, helpData, SECTIONS, sectionNodes } from './help';

test('every section opens with its heading and shows no marks of its making', () => {
  // Counts hidden sections too, so adding or removing one means changing this number.
  expect(SECTIONS).toHaveLength(23);
  for (const { id } of SECTIONS) {
    const nodes = sectionNodes(id);
    expect(nodes.firstElementChild?.tagName, id).toBe('H2');
    // Catches leftover link brackets, bold marks, table rules and values that were missing when
    // the text was put together. The id as message names the section that failed.
    expect(nodes.textContent, id).not.toMatch(/\[\[|\]\]|undefined|NaN|\*\*|\| ---/);
  }
});

test('the pages of the settings have the names by which the help calls them', () => {
  const markup = readFileSync('src/shell/settings/page/page.html', 'utf8');
  // Takes what follows the icon on the same line, so the label in the markup must stay on the line
  // of its closing svg tag.
  const pages = [...markup.matchAll(/data-settings-nav=[\s\S]*?<\/svg>(.+)/g)].map(([, name]) => name);
  const named = [
    ...Object.values(CONTENT)
      .join('')
      .matchAll(/「设置 → ([^」→]+?)(?: →|」)/g),
  ].map(([, name]) => name);
  // Checked in one direction: each page the help names must exist, but a page may go unmentioned.
  expect(pages).toEqual(expect.arrayContaining([...new Set(named)]));
});

test('every skill that ships is in the help', () => {
  // Looks for a table row that begins with the folder's name, so a new skill folder fails until
  // the help lists it.
  for (const name of readdirSync('assets/skills')) expect(CONTENT.skill).toContain(`| ${name} |`);
});

test('the search gets what the page reads, keys included', () => {
  for (const { id } of SECTIONS)
    expect(helpData.getSearchText(id)).toBe(sectionNodes(id).textContent!.replace(/\s+/g, ' ').trim());
  expect(helpData.getSearchText('global')).toContain('Ctrl+K 搜索所有内容');
  // An unknown id gives an empty text and comes back as its own title, rather than throwing.
  expect([helpData.getSearchText('nothing'), helpData.getSectionTitle('nothing')]).toEqual(['', 'nothing']);
});
