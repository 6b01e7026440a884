/*
 * Checks both rewrites of a schema: the one that fills in missing types but keeps the shape, and
 * the one that flattens references and choices.
 */
import { expect, test } from 'vitest';
import { plainSchema, typedSchema } from './tool-schemas';

const kind = { enum: ['a', null] };
const size = { description: '大小', anyOf: [{ type: 'integer' }, { const: 'auto' }, { type: 'null' }] };
/**
 * Its reference leads somewhere only once this stands under $defs of the root schema.
 */
const node = { properties: { name: {}, next: { $ref: '#/$defs/node' } } };

test('each property says its type, and each member of a choice', () => {
  const schema = {
    type: 'object',
    anyOf: [{ required: ['kind'] }],
    properties: { kind, size, on: { const: true }, level: { enum: [1, 2] }, tags: { items: {} }, any: {} },
  };
  // The type beside anyOf moves into the member; toEqual would fail if it also stayed outside.
  expect(typedSchema(schema)).toEqual({
    anyOf: [{ type: 'object', required: ['kind'] }],
    properties: {
      kind: { type: 'string', ...kind },
      size: {
        description: '大小',
        anyOf: [{ type: 'integer' }, { type: 'string', const: 'auto' }, { type: 'null' }],
      },
      on: { type: 'boolean', const: true },
      level: { type: 'integer', enum: [1, 2] },
      tags: { type: 'array', items: { type: 'string' } },
      any: { type: 'string' },
    },
  });
});

test('a plain schema refers to nothing and leaves no choice, also where one holds itself', () => {
  const schema = {
    $schema: 'http://json-schema.org/draft-07/schema#',
    additionalProperties: false,
    required: ['kind', 'gone'],
    properties: { kind, size, list: { type: ['null', 'array'] }, tree: { $ref: '#/$defs/node' } },
    $defs: { node },
  };
  const plain = plainSchema(schema);
  // The name gone has no property and drops out of required; size takes its first choice, integer.
  expect(plain).toMatchObject({
    type: 'object',
    required: ['kind'],
    properties: {
      kind: { type: 'string', enum: ['a'] },
      size: { type: 'integer', description: '大小' },
      list: { type: 'array', items: { type: 'string' } },
      tree: { type: 'object', properties: { name: { type: 'string' }, next: { type: 'object' } } },
    },
  });
  // toMatchObject lets further keys pass, so the text is searched for what must be gone, down to
  // the null among the values of kind.
  expect(JSON.stringify(plain)).not.toMatch(/\$|additional|anyOf|null/);
});
