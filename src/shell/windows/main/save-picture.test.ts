/*
 * Runs `savePicture` with a host that has nothing but a save dialog, and lets it really write into
 * a temporary folder. Each test supplies the dialog's answer through `save`, and so sees the
 * proposed name as well.
 */
import { mkdtempSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { MainContext } from '../../start/main/context';
import { savePicture } from './save-picture';

const folder = mkdtempSync(join(tmpdir(), 'lorwen-share-'));
/**
 * The data decodes to "hi". That is enough, as `savePicture` looks at the prefix and the base64
 * alphabet, not at the picture itself.
 */
const PNG = 'data:image/png;base64,aGk=';

/** `choose` answers the system's dialog, which proposes a name. */
function save(picture: unknown, choose: (name: string) => string | null) {
  const host = { dialog: { save: async ({ defaultPath = '' }) => choose(defaultPath) } };
  return savePicture({ host, log: { warn() {} } } as unknown as MainContext, picture, {
    title: '保存',
    name: 'Lorwen分享卡片.png',
  });
}

// Folders before the name fall away, and ":", "?" and the line break each become one "_". An empty
// name gives way to the caller's.
test.each([
  ['../../etc/卡片.png', '卡片.png'],
  ['a:b?\n.png', 'a_b__.png'],
  ['', 'Lorwen分享卡片.png'],
])('%j is offered as %j, and written where the user says', async (filename, offered) => {
  const names: string[] = [];
  const path = join(folder, 'a.png');
  const answer = await save({ dataUrl: PNG, filename }, (name) => {
    names.push(name);
    return path;
  });
  expect(answer).toEqual({ success: true, path });
  expect(names).toEqual([offered]);
  expect(readFileSync(path, 'utf8')).toBe('hi');
});

test('what is no picture isn’t asked about; a refused dialog and a full disk say so', async () => {
  // `savePicture` would catch this error and return "asked" as its message, so the comparison
  // below would fail.
  const never = (): never => {
    throw new Error('asked');
  };
  for (const dataUrl of ['data:image/jpeg;base64,aGk=', 'data:image/png;base64,aG\nk=', 'data:image/png;base64,', null])
    expect(await save({ dataUrl }, never)).toMatchObject({ error: '数据格式不合法（仅接受 PNG base64）' });
  expect(await save({ dataUrl: PNG }, () => null)).toEqual({ success: false, cancelled: true });
  expect(await save({ dataUrl: PNG }, () => folder)).toMatchObject({ success: false });
});
