/*
 * Exports one diary as a PDF and reads the file back, page by page, to compare its text and
 * pictures with what went in. The parts are chosen to be hard to lay out: a picture near the end
 * of a page, a table of twelve columns and a code line of 301 characters.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { extractImages, extractText, getDocumentProxy } from 'unpdf';
import { expect, test } from 'vitest';
import { startApp } from '../../harness/app';

test('a PDF has all of a diary and nothing else: each line, each column, and a picture whole on the next page', async () => {
  const app = await startApp({ fakeTimers: true, data: { appTheme: 'journal' } });
  const { page } = app;
  const columns = Array.from({ length: 12 }, (_, column) => `第${column}列`);
  const table = [columns, columns.map(() => '---'), columns.map(() => '很宽的一格文字')];
  const lines = Array.from({ length: 23 }, (_, line) => `第${line}行`);
  const long = `${'很宽'.repeat(150)}。`;
  await page.evaluate(
    (parts) => {
      const canvas = Object.assign(document.createElement('canvas'), { width: 300, height: 300 });
      // The picture is drawn in the page, as a canvas is needed for it, and put in the place of
      // the word PICTURE.
      const content = parts.join('\n\n').replace('PICTURE', canvas.toDataURL());
      window.showDiaryPreview?.({ id: 'diary_1_1', date: '2025-06-03', timestamp: 1, content });
    },
    [
      ...lines,
      '![](PICTURE)',
      '- [ ] 买牛奶',
      table.map((row) => `| ${row.join(' | ')} |`).join('\n'),
      `\`\`\`\n${long}\n\`\`\``,
    ],
  );
  await page.click('#diary-preview-pdf');
  await app.told('PDF 导出成功');

  const file = join(app.userData, 'downloads/Lorwen日记-2025-06-03.pdf');
  const pdf = await getDocumentProxy(new Uint8Array(readFileSync(file)));
  // NFKC turns variant forms of characters into their plain ones, such as the full-width comma
  // into the ASCII one expected below. Spaces and line breaks depend on the layout and are
  // dropped.
  const texts = (await extractText(pdf)).text.map((text) => text.normalize('NFKC').replace(/\s/g, ''));
  expect(texts).toEqual([
    expect.stringMatching(new RegExp(`^Lorwen日记·2025-06-03[\\d:]+${lines.join('')}$`)),
    `买牛奶${columns.join('')}${'很宽的一格文字'.repeat(12)}${long}Lorwen·日子慢慢过,小事好好记`,
  ]);
  const pictures = await Promise.all(texts.map((_, index) => extractImages(pdf, index + 1)));
  // Pages count from 1 in `extractImages`. None on the first and one of the full 300 on the second
  // means that the picture wasn't cut at the break.
  expect(pictures.map((onPage) => onPage.map(({ height }) => height))).toEqual([[], [300]]);
  expect(app.errors).toEqual([]);
});
