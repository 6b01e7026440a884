/*
 * Checks that searches, a review, a replacement and a git diff keep to the user's file rules. The
 * cases share one workspace of three files with the same text, so any difference in an answer
 * comes from the rules. Security is set up and the rules are saved before the first tool runs.
 */
import { execFileSync } from 'node:child_process';
import { expect, test } from 'vitest';
import { workspace } from '../../../../../testing/tool-run';
import { getConfig, initSecurity } from '../../../security/main/security';
import { GitDiffTool } from '../../code/main/git/git-diff-tool';
import { CodeReviewTool } from '../../code/main/review/code-review-tool';
import { FileSearchTool } from './file-search-tool';
import { GrepTool } from './grep-tool';
import { SearchReplaceTool } from './search-replace-tool';

test('searches leave out what the user wants to be asked about, and say so without telling what stands there', async () => {
  const { appDataDir, workDir, call, data } = workspace({
    'a.js': 'eval(alpha)\n',
    '私密/b.js': 'eval(alpha)\n',
    '合同/c.js': 'eval(alpha)\n',
  });
  initSecurity({ userData: appDataDir });
  // Without an `op`, the first rule covers reading too. The second forbids writing alone, so
  // 合同/c.js can still be found but not changed.
  const rules = [
    { id: '1', matcher: '**/私密/**', action: 'ask' },
    { id: '2', matcher: '**/合同/**', op: 'write', action: 'deny' },
  ];
  expect(getConfig()!.saveRules({ category: 'file', rules })).toMatchObject({ ok: true });

  const told = expect.stringMatching(/另有 1 个文件没有看：私密\/b\.js/);
  for (const pattern of ['alpha', 'beta']) {
    // The note is the same whether or not the withheld file would have matched: "alpha" stands in
    // it, "beta" doesn't.
    const found = pattern === 'alpha' ? 2 : 0;
    expect(await data(new GrepTool(), { pattern })).toMatchObject({ numFiles: found, truncated: false, content: told });
    expect(await data(new FileSearchTool(), { query: pattern })).toMatchObject({
      total_files_found: found,
      message: told,
    });
  }
  expect(await call(new CodeReviewTool(), { path: '.' })).toMatchObject({ files_reviewed: 2, message: told });
  // A replacement writes, so here 合同/c.js is left out as well, and a.js alone is changed.
  const replacing = { directory: '.', search: 'alpha', replace: 'gamma' };
  expect(await call(new SearchReplaceTool(), replacing)).toMatchObject({
    files_affected: 1,
    message: expect.stringMatching(/另有 2 个文件没有看：.*私密\/b\.js/),
  });
  execFileSync('git', ['init', '-q'], { cwd: workDir });
  // `-N` records the new files without their content, so that a plain diff shows them whole.
  execFileSync('git', ['add', '-AN', '.'], { cwd: workDir });
  const files = (await call(new GitDiffTool(), {})).files as { new_path: string; patch: unknown[] }[];
  const shown = files.filter(({ patch }) => patch.length > 0).map(({ new_path }) => new_path);
  // The withheld file is still listed, but with an empty patch.
  expect([files.length, shown]).toEqual([3, ['a.js', '合同/c.js']]);
});
