/*
 * Checks how a Tool takes a model's raw arguments through validation, coercion and the
 * implementation to a result. The tools here are named probe and by default hand their arguments
 * back, so the data of a result shows what coercion made of them. Refusals are compared word for
 * word, since the model reads them.
 */
import { expect, test } from 'vitest';
import type { PropertySchema } from './arguments';
import type { ToolContext } from './context';
import { Tool, type ToolConfig } from './tool';

/**
 * Empty, since no implementation in these tests reads it.
 */
const context = {} as ToolContext;
const makeTool = (config: Partial<ToolConfig>): Tool =>
  new Tool({ name: 'probe', description: '', implementation: (args) => args, ...config });

/**
 * Built without isClosed, so an argument outside the schema, such as undeclared below, passes
 * through untouched.
 */
const typed = (type: string) => makeTool({ inputSchema: { properties: { value: { type } } } });

// 12345678901234567890 is more than a double holds exactly, so it has to come out as text with all
// its digits.
test.each([
  ['integer', ' 5 ', 5],
  ['integer', '5.0', 5],
  ['integer', '0x10', 16],
  ['number', '-1.5e3', -1500],
  ['string', 12, '12'],
  ['string', false, 'false'],
  ['boolean', ' FALSE', false],
  ['boolean', 1, true],
  ['array', [1], [1]],
  ['array', ' [{"a": 12345678901234567890}]', [{ a: '12345678901234567890' }]],
  ['object', '{"a":[]}', { a: [] }],
  ['anything', 'as it is', 'as it is'],
])('a value for %s converts when nothing is lost: %j', async (type, value, converted) => {
  const args = { value, undeclared: [1] };
  const result = await typed(type).call(args, context);
  expect(result).toMatchObject({ success: true, error: null, data: { value: converted, undeclared: [1] } });
  // Coercion works on a copy: the caller's object still holds what was sent.
  expect(args.value).toBe(value);
});

// In the last row the quoted value has 81 characters; the message keeps the opening quote and 76
// letters and adds three dots, 80 in all.
test.each([
  ['integer', '5.5', 'string ("5.5")'],
  ['integer', 5.5, 'number (5.5)'],
  ['number', 'Infinity', 'string ("Infinity")'],
  ['number', ' ', 'string (" ")'],
  ['boolean', 'yes', 'string ("yes")'],
  ['boolean', 2, 'number (2)'],
  ['string', ['a'], 'array (["a"])'],
  ['object', ['a'], 'array (["a"])'],
  ['object', '["a"]', 'string ("[\\"a\\"]")'],
  ['array', 'x'.repeat(79), `string ("${'x'.repeat(76)}...)`],
])('a value that does not fit %s is refused before anything happens: %j', async (type, value, got) => {
  const tool = makeTool({
    inputSchema: { properties: { value: { type } } },
    // Were this reached, call would catch the error and report its text, so the comparison below
    // would fail.
    implementation: () => expect.unreachable(),
  });
  // A refusal comes before the clock starts, so its timing is exactly 0.
  expect(await tool.call({ value }, context)).toEqual({
    success: false,
    error: `Invalid type for parameter "value": expected ${type}, got ${got}`,
    data: null,
    meta: { tool: 'probe', timing: 0 },
  });
});

test('required arguments, then choices, are checked in the order of the schema', () => {
  const mode: PropertySchema = { type: 'string', enum: ['1', 'b'] };
  // Every object inherits a constructor, so this name shows that only an argument's own presence
  // counts.
  const tool = makeTool({ inputSchema: { required: ['path', 'constructor'], properties: { mode } } });
  // null counts as missing, while an empty path in the next line counts as given.
  expect(tool.validateArgs({ path: null })).toBe('Missing required parameter: path');
  expect(tool.validateArgs({ path: '' })).toBe('Missing required parameter: constructor');
  const given = { path: '', constructor: 'own' };
  // The number 1 is refused although the choice '1' looks the same: choices are compared before
  // conversion.
  expect(tool.validateArgs({ ...given, mode: 1 })).toBe(
    'Invalid value for parameter "mode": must be one of [1, b], got 1',
  );
  // null for an optional argument passes as if it had been left out.
  expect(tool.validateArgs({ ...given, mode: null })).toBeNull();
});

test('a tool can find fault with arguments that fit its schema', async () => {
  const tool = makeTool({ faultIn: ({ lines }) => (lines === 2 ? '只要一行' : null), implementation: () => 'done' });
  expect([tool.validateArgs({ lines: 2 }), tool.validateArgs({ lines: 1 })]).toEqual(['只要一行', null]);
  expect(await tool.call({ lines: 2 }, context)).toMatchObject({ success: false, error: '只要一行' });
});

// A measured time can't be negative, so the -1 that survives shows that a tool's own meta wins
// over the measured one, while the missing tool name is filled in.
test.each<[string, () => unknown, object]>([
  ['a plain value', () => 'done', { success: true, error: null, data: 'done' }],
  [
    'a result',
    () => ({ success: false, error: 'no', exists: false, meta: { timing: -1 } }),
    { success: false, error: 'no', exists: false, meta: { tool: 'probe', timing: -1 } },
  ],
  ['an error', () => Promise.reject(new Error('磁盘已满')), { success: false, error: '磁盘已满', data: null }],
  ['an error without words', () => Promise.reject(new Error()), { success: false, error: '未知错误' }],
  ['a raised text', () => Promise.reject('bad'), { success: false, error: 'bad' }],
])('%s becomes a result', async (_name, implementation, result) => {
  expect(await makeTool({ implementation }).call({}, context)).toMatchObject(result);
});

test('a schema from elsewhere may hold anything', async () => {
  // Neither null in place of a record nor a text in place of a list may make the call fail.
  for (const odd of [{ properties: null }, { required: 'value' }, { properties: { value: null } }]) {
    const tool = makeTool({ inputSchema: odd as never });
    expect(await tool.call({ value: 1 }, context)).toMatchObject({ success: true, data: { value: 1 } });
  }
});
