/*
 * Runs the workspace trust against real folders in a fresh temp directory, with a real store that
 * writes `workspaceTrust.json` there. `start` plays one start of the application; picks then
 * arrive as `workspacePicked` events, as they would from the page. Calling `start` again in one
 * test stands for a restart: the registration empties its sets in memory, so what is trusted
 * afterwards came from the disk. The checks look both at the answers for paths and at the list in
 * the file.
 */
import { mkdirSync, mkdtempSync, readFileSync, realpathSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { normPath } from '../../../base/files/main/paths';
import { Lifecycle, type MainContext } from '../../../shell/start/main/context';
import { StoreFiles } from '../../../shell/store/main/store-files';
import {
  approveRunWorkspace,
  isInsideApprovedWorkspace,
  isProtectedSystemPath,
  registerWorkspaceTrust,
} from './workspace-trust';

/**
 * Passes values through unchanged, so the files hold plain JSON: `start` can write them by hand
 * and `trusted` can parse them.
 */
const codec = {
  encode: (_: string, value: unknown) => value,
  decode: (_: string, value: unknown) => value,
  needsEncoding: () => false,
};
const log = { info() {}, warn() {}, error() {} };
let root: string;
let life: Lifecycle;

const folder = (...names: string[]): string => {
  const path = join(root, ...names);
  mkdirSync(path, { recursive: true });
  return path;
};
const trusted = (): unknown => JSON.parse(readFileSync(join(root, 'data', 'workspaceTrust.json'), 'utf8'));

function start(files: Record<string, string> = {}): void {
  for (const [key, text] of Object.entries(files)) writeFileSync(join(folder('data'), `${key}.json`), text);
  life = new Lifecycle();
  const host = { app: { path: () => join(root, 'home'), pagesDir: join(root, 'app') } };
  const store = new StoreFiles({ dir: folder('data'), log, codec });
  registerWorkspaceTrust({ host, life, log, store, userData: root } as unknown as MainContext);
}

beforeEach(() => {
  // On macOS the temp directory itself lies behind a link. Resolved here, the paths built from
  // `root` are real from the outset.
  root = realpathSync(mkdtempSync(join(tmpdir(), 'lorwen-trust-')));
});

test('the newest thirty folders that were picked by hand are trusted after a restart', () => {
  start();
  const picked = Array.from({ length: 31 }, (_, at) => folder(`w${at}`));
  for (const path of [...picked, picked[0]!]) life.workspacePicked.emit(path);
  // 31 folders, then `w0` once more: the order becomes w1 to w30, w0. The last thirty are w2 to
  // w30 and w0, so `w1` falls out, not the folder picked first.
  expect(trusted()).toEqual([...picked.slice(2), picked[0]!].map(normPath));
  start();
  // A path that doesn't exist yet counts by the folder around it, while `w0x` merely shares the
  // letters of `w0`.
  expect(
    [picked[0], join(picked[30]!, 'new', 'file'), picked[1], `${picked[0]}x`].map(isInsideApprovedWorkspace),
  ).toEqual([true, true, false, false]);
});

test("a run's workspace is opened only inside a picked folder, and a link leads where it leads", () => {
  start();
  const work = folder('work');
  symlinkSync(folder('other'), join(work, 'link'));
  // Nothing has been picked yet, so this must leave `other` closed, also after `work` is picked.
  approveRunWorkspace(folder('other'));
  life.workspacePicked.emit(work);
  approveRunWorkspace(folder('work', 'app'));
  const paths = [join(work, 'app', 'x'), folder('other'), join(work, 'link', 'x'), join(work, '..', 'other'), '', null];
  expect(paths.map(isInsideApprovedWorkspace)).toEqual([true, false, false, false, false, false]);
});

test('the folders of earlier versions count only while there has never been a trust file', () => {
  const legacy = JSON.stringify(folder('old'));
  // The second key is broken JSON and must not keep the first from counting.
  start({ agentCurrentWorkspace: legacy, agentLastWorkspace: '{' });
  expect(isInsideApprovedWorkspace(folder('old'))).toBe(true);
  expect(trusted()).toEqual([normPath(folder('old'))]);
  // A damaged trust file still means that there was one: the old keys stay out, and an empty list
  // is written.
  start({ workspaceTrust: '["/' });
  expect(isInsideApprovedWorkspace(folder('old'))).toBe(false);
  expect(trusted()).toEqual([]);
});

test('the folders that hold everything are protected, not what lies in them', () => {
  start();
  const documents = folder('home', 'Documents');
  symlinkSync(documents, join(folder('work'), 'docs'));
  const held = [
    '/',
    join(root, 'home'),
    documents,
    `${documents}/`,
    root,
    join(root, 'app'),
    join(root, 'work', 'docs'),
    null,
  ];
  // Lists the paths that wrongly count as unprotected, so a failure names them. `null` resolves to
  // no path and is protected, too.
  expect(held.filter((path) => !isProtectedSystemPath(path))).toEqual([]);
  expect(isProtectedSystemPath(folder('home', 'Documents', 'x'))).toBe(false);
});
