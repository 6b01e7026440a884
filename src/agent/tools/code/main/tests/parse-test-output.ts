/**
 * Reads the counts of tests out of what test runners print. parseTestOutput holds each line
 * against FORMS, where the first form that fits reads it, and adds up what the fitting lines give.
 * Where none fits, parseSentence takes the last line that tells the counts in a sentence, and
 * failing that gives null counts with the last ten lines as the summary. Skipped tests get no
 * count of their own.
 */
interface TestCounts {
  tests_passed: number | null;
  tests_total: number | null;
  tests_failed: number | null;
  tests_skipped: null;
  summary: string;
}

interface Counts {
  passed: number;
  failed: number;
  total: number;
}

interface Form {
  /** A line that holds counts. */
  line: RegExp;
  /**
   * Gives just what the line holds, as a runner may spread its counts over several lines; the sum
   * takes the others as 0.
   */
  read(line: string): Partial<Counts>;
}

/** The number before a word, or behind it. */
const before = (line: string, word: string): number => Number(new RegExp(`(\\d+) ${word}`).exec(line)?.[1] ?? 0);
/**
 * Gives 0 where no number follows the word, as before() does where none precedes it.
 */
const behind = (line: string, word: string): number => Number(new RegExp(`${word}:? +(\\d+)`).exec(line)?.[1] ?? 0);
const sum = (passed: number, failed: number): Counts => ({ passed, failed, total: passed + failed });

/**
 * The order counts, as only the first form that fits a line reads it. Lines of one run complete
 * each other: 4 passing and 1 failing from mocha add up to a total of 5.
 */
const FORMS: readonly Form[] = [
  {
    // jest
    line: /^Tests:\s.*\d+ total/,
    read: (line) => ({ passed: before(line, 'passed'), failed: before(line, 'failed'), total: before(line, 'total') }),
  },
  {
    // vitest
    line: /^\s*Tests\s+\d+ (?:passed|failed|skipped|todo)/,
    read(line) {
      const [passed, failed] = [before(line, 'passed'), before(line, 'failed')];
      // "Tests  1 failed | 4 passed (6)" gives 6 from the brackets. Without them Number gives NaN,
      // which falls through to the word total and then to the sum.
      return { passed, failed, total: Number(/\((\d+)\)/.exec(line)?.[1]) || before(line, 'total') || passed + failed };
    },
  },
  // mocha
  { line: /^\s+\d+ passing\b/, read: (line) => sum(before(line, 'passing'), 0) },
  { line: /^\s+\d+ failing\b/, read: (line) => sum(0, before(line, 'failing')) },
  // node --test
  { line: /^[#ℹ] pass +\d+$/, read: (line) => ({ passed: behind(line, 'pass') }) },
  { line: /^[#ℹ] fail +\d+$/, read: (line) => ({ failed: behind(line, 'fail') }) },
  { line: /^[#ℹ] tests +\d+$/, read: (line) => ({ total: behind(line, 'tests') }) },
  {
    // pytest
    line: /^(?:=+ )?(?:\d+ (?:subtests )?\w+, )*\d+ (?:subtests )?\w+ in [\d.]+s/,
    // "2 failed, 3 passed, 1 error in 0.12s" gives 3 passed, 3 failed and 6 in total. The word is
    // part of a pattern, so "errors?" takes one error or several.
    read: (line) => sum(before(line, 'passed'), before(line, 'failed') + before(line, 'errors?')),
  },
  // go, which tells packages
  {
    line: /^ok\s+\S+\s+(?:[\d.]+s|\(cached\))/,
    read: (line) => sum(line.includes('[no tests to run]') ? 0 : 1, 0),
  },
  { line: /^FAIL\s+\S+\s+(?:[\d.]+s|\[)/, read: () => sum(0, 1) },
  {
    // What the runners of go, Maven, jest and vitest say where there is none, and end well
    line: /^\?\s+\S+\s+\[no test files\]|^\t\S+\t+coverage: 0\.0%|^(?:\[INFO\] )?No tests? (?:to run|(?:files )?found)/,
    // Zeros still make the line count as found, so the result says 0 and not null.
    read: () => sum(0, 0),
  },
  {
    // Maven, whose lines with a time are those of single classes
    line: /Tests run: \d+, Failures: \d+, Errors: \d+(?!.*Time elapsed)/,
    read(line) {
      const total = behind(line, 'Tests run');
      const failed = behind(line, 'Failures') + behind(line, 'Errors');
      // 10 run with 1 failure, 1 error and 2 skipped leave 10 - 2 - 2 = 6 passed.
      return { total, failed, passed: total - failed - behind(line, 'Skipped') };
    },
  },
];

/** Others that say it in a sentence; the last one counts. */
const SENTENCE = /\d+ passed.*\d+ failed|\d+ tests?\b.*\d+ passed/;

/** Adds up what the summaries say: one command may run several suites. */
export function parseTestOutput(output: string): TestCounts {
  const lines = output.split('\n');
  const found = lines.flatMap((line) => {
    const form = FORMS.find((form) => form.line.test(line));
    return form ? [{ line, ...form.read(line) }] : [];
  });
  if (found.length === 0) return parseSentence(lines);
  const all = (name: keyof Counts): number => found.reduce((total, counts) => total + (counts[name] ?? 0), 0);
  return {
    tests_passed: all('passed'),
    tests_total: all('total'),
    tests_failed: all('failed'),
    tests_skipped: null,
    summary: found.map(({ line }) => line.trim()).join('\n'),
  };
}

function parseSentence(lines: readonly string[]): TestCounts {
  const line = lines.findLast((line) => SENTENCE.test(line));
  if (line === undefined) {
    const summary = lines.slice(-10).join('\n');
    return { tests_passed: null, tests_total: null, tests_failed: null, tests_skipped: null, summary };
  }
  const passed = before(line, 'passed');
  // Null where the line says nothing of failures, which isn't the same as 0 failed.
  const failed = /\d+ failed/.test(line) ? before(line, 'failed') : null;
  // "3 passed, 1 failed" names no number of tests, so the total is 3 + 1 = 4.
  const total = before(line, 'tests?') || passed + (failed ?? 0);
  return { tests_passed: passed, tests_total: total, tests_failed: failed, tests_skipped: null, summary: line.trim() };
}
