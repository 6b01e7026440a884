// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { readPlainText, readSelected, selectText, writePlainText } from './plain-text';

/**
 * The parsed body belongs to a document of its own, so reading text needs neither the page nor a
 * selection.
 */
const area = (markup: string): HTMLElement => new DOMParser().parseFromString(markup, 'text/html').body;

// A BR closes its line, and a "\n" is added only once something follows. So "一<br><br>" gives
// "一\n": the second BR opens an empty line, and nothing comes after it.
test.each([
  ['一行', '一行'],
  ['一<div>二</div><div><br></div><div>四</div>', '一\n二\n\n四'],
  ['一<br>二<br>', '一\n二'],
  ['一<br><br>', '一\n'],
  ['<div><b>粗</b>体</div><ul><li>甲</li><li>乙</li></ul>', '粗体\n甲\n乙'],
  ['<div>外<div>内</div></div>后', '外\n内\n后'],
  ['', ''],
])('%s is read as %j', (markup, text) => {
  expect(readPlainText(area(markup))).toBe(text);
});

test('what was written is read again', () => {
  for (const text of ['', '一', '\n二\n\n三 <b>\n', '末尾\n\n']) {
    const written = area('');
    writePlainText(written, text);
    expect(readPlainText(written)).toBe(text);
  }
});

test('every place of a text can be selected, whatever its lines are made of', () => {
  for (const markup of [
    '一<div>二三</div><div><br></div><div><b>四</b>五</div>',
    '一<br>二三<br><br>四<i>五</i><br>',
  ]) {
    // selectText and readSelected go through the page's selection, so the nodes have to be moved
    // into the document first.
    document.body.replaceChildren(...area(markup).childNodes);
    const text = readPlainText(document.body);
    // The end counts as a place too, where the selection is just a caret.
    for (let from = 0; from <= text.length; from++) {
      selectText(document.body, from, text.length);
      expect(readSelected(document.body)).toEqual({ text, from, to: text.length });
    }
  }
});
