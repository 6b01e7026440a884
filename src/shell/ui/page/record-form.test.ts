// @vitest-environment jsdom
import '../../store/page/test-disk';

import { beforeEach, expect, test, vi } from 'vitest';
import { byId, el } from '../../../base/dom/page/elements';
import { Store } from '../../store/page/store';
import type { StickyNote } from '../../store/shared/records';
import { Motion } from './motion/motion';
import { plainFields, RecordForm } from './record-form';

Motion.forceReduce = true;

/**
 * Looked up at each call: `form` is made before any field exists, and `beforeEach` puts new
 * elements in place of the old ones.
 */
const field = (name: 'title' | 'content'): HTMLInputElement => byId(`note-${name}`, HTMLInputElement)!;
const notes = (): StickyNote[] => Store.load('stickynotes', []);
/**
 * Serves two ends: the form stores through it, and the tests call it directly to change the record
 * behind the form's back.
 */
const change = (id: string, changes: Partial<StickyNote>): void =>
  void Store.save(
    'stickynotes',
    notes().map((note) => (note.id === id ? { ...note, ...changes } : note)),
  );

const form = new RecordForm<StickyNote, { title: string; content: string }>({
  id: 'note',
  keys: ['stickynotes'],
  type: 'stickynote',
  find: (id) => notes().find((note) => note.id === id),
  texts: { content: 'text' },
  show: (note) => ({ title: note?.title ?? '', content: note?.content ?? '' }),
  ...plainFields(['title', 'content'], field),
});
/**
 * The tests tell three answers apart: true when something was stored, false when the text was held
 * back, null when there was nothing to write.
 */
const save = (): Promise<boolean | null> => form.save(({ id, changes }) => change(id, changes), '');

// The order matters: the fields have to be in the page and the note in the store before the form
// opens on it.
beforeEach(async () => {
  document.body.replaceChildren(
    el(
      'div',
      { id: 'note', class: 'modal' },
      el(
        'div',
        { class: 'modal-content' },
        el('input', { id: 'note-title' }),
        el('input', { id: 'note-content', maxlength: 12 }),
      ),
    ),
  );
  await Store.save('stickynotes', [{ id: 'a', title: '周末', content: '去看海' } as StickyNote]);
  await form.open('a');
});

test('two versions that are too long together stand in the field, and are stored once they fit', async () => {
  // `maxlength` limits what a user types, not what a script sets. The 7 characters here and the 6
  // of the other version make 13, one more than the field takes.
  field('content').value = '去看海，带帽子';
  change('a', { content: '去爬山，带水' });
  expect(await save()).toBe(false);
  // A single-line input drops line breaks from its value, so the blank line between the two
  // versions can't be seen here. The store still holds the other version alone.
  expect([field('content').value, notes()[0]!.content]).toEqual([
    '去看海，带帽子\n\n去爬山，带水'.replaceAll('\n', ''),
    '去爬山，带水',
  ]);
  field('content').value = '看海或爬山，带水';
  expect(await save()).toBe(true);
  expect(notes()[0]).toMatchObject({ title: '周末', content: '看海或爬山，带水' });
});

test('fields that nobody has touched follow the record; the others stay, and nothing is written for no change', async () => {
  field('title').value = '周日';
  // The save isn't awaited, yet the next line already expects the new content: the form has to
  // follow within this call.
  change('a', { title: '周六', content: '去爬山' });
  expect([field('title').value, field('content').value]).toEqual(['周日', '去爬山']);
  // Back to the title with which the form was opened, while the record says 周六 by now. That counts
  // as untouched, so the newer title must not be overwritten.
  field('title').value = '周末';
  const written = vi.fn();
  // Listens only from here on, so that the change made above isn't counted.
  Store.on('stickynotes', written);
  expect(await save()).toBeNull();
  expect(written).not.toHaveBeenCalled();
});

test('in the page, a saved text makes room for the next one, also when it had become a draft before', async () => {
  document.body.append(el('div', { id: 'bar' }, el('input', { id: 'bar-text' })));
  const text = byId('bar-text', HTMLInputElement)!;
  const bar = new RecordForm<never, { text: string }>({
    id: 'bar',
    keys: [],
    // No record ever stands behind this form: each save makes a new one.
    find: () => undefined,
    show: () => ({ text: '' }),
    ...plainFields(['text'], () => text),
  });
  bar.begin();
  text.value = '买牛奶';
  // Setting a value by script fires no event, so the one that typing would cause is sent by hand.
  text.dispatchEvent(new Event('input', { bubbles: true }));
  // Leaving the window is what turns the typed text into a draft, and the next line expects it in
  // the store at once.
  window.dispatchEvent(new Event('blur'));
  expect(Store.load('formDrafts')).toMatchObject([{ form: 'bar', typed: { text: '买牛奶' } }]);
  const stored: string[] = [];
  expect(await bar.save(({ values }) => stored.push(values.text), '')).toBe(true);
  expect([stored, text.value, Store.load('formDrafts')]).toEqual([['买牛奶'], '', []]);
});

test('who types on while a record is being stored writes the next one', async () => {
  document.body.append(el('div', { id: 'line' }, el('input', { id: 'line-text' })));
  const text = byId('line-text', HTMLInputElement)!;
  const line = new RecordForm<never, { text: string }>({
    id: 'line',
    keys: [],
    find: () => undefined,
    show: () => ({ text: '' }),
    ...plainFields(['text'], () => text),
  });
  line.begin();
  const stored: string[] = [];
  const store = ({ values }: { values: { text: string } }): void => {
    stored.push(values.text);
    void Store.save('userName', values.text);
  };
  const saves = [];
  for (const typed of ['8', '9', '12']) {
    // Adds to whatever the field still holds: if 8 were still there and were taken again, 89 would
    // be stored instead of 9.
    text.value += typed;
    saves.push(line.save(store, ''));
    // Lets only a microtask pass, without waiting for the save, so the next text can come while
    // the earlier one is still on its way.
    await Promise.resolve();
  }
  expect(await Promise.all(saves)).toEqual([true, true, true]);
  expect([stored, text.value]).toEqual([['8', '9', '12'], '']);
});

test('in a form that goes on with its record, a save right behind another is stored, too', async () => {
  document.body.append(el('div', { id: 'name' }, el('input', { id: 'name-text' })));
  const text = byId('name-text', HTMLInputElement)!;
  const name = new RecordForm<{ text: string }, { text: string }>({
    id: 'name',
    keys: ['userName'],
    stays: true,
    // There is just one such record, so the id given to `begin` plays no part in finding it.
    find: () => ({ text: Store.load('userName', '') }),
    show: (record) => ({ text: record?.text ?? '' }),
    ...plainFields(['text'], () => text),
  });
  name.begin('own');
  const saves = [];
  // The empty text is a change like any other: the second save must give true, not null, and 小满
  // must not be what remains.
  for (const typed of ['小满', '']) {
    text.value = typed;
    saves.push(name.save(({ values }) => void Store.save('userName', values.text), ''));
    await Promise.resolve();
  }
  expect(await Promise.all(saves)).toEqual([true, true]);
  expect([Store.load('userName'), text.value]).toEqual(['', '']);
});
