/*
 * Rewrites the JSON schemas of tools in two strengths. The milder one walks the schema and adds a
 * type wherever one is missing, leaving references and choices in place. The stronger one builds a
 * new schema from a few keywords: at each level it first merges references and choices into one
 * record, then picks a type, then descends with the same root, since references are looked up from
 * there. Both infer a missing type from the other keywords.
 */
import { isRecord, type JsonRecord, recordOf, recordsOf } from '../../../base/data/shared/objects';
import { asText } from '../../../base/data/shared/text';

type Schema = JsonRecord;

/** A copy in which every schema right inside this one went through a change. */
function withInner(schema: Schema, change: (inner: Schema) => Schema): Schema {
  // A boolean, as in additionalProperties: false, passes unchanged.
  const one = (value: unknown): unknown => (isRecord(value) ? change(value) : value);
  const each = (value: unknown): unknown =>
    Object.fromEntries(Object.entries(recordOf(value)).map(([name, inner]) => [name, one(inner)]));
  const changed = Object.entries(schema).map(([keyword, value]) => {
    // The keys in these are free names, not keywords: a property called items is still a property.
    if (['properties', '$defs', 'definitions'].includes(keyword)) return [keyword, each(value)];
    if (['anyOf', 'oneOf', 'allOf'].includes(keyword) && Array.isArray(value)) return [keyword, value.map(one)];
    return [keyword, ['items', 'additionalProperties'].includes(keyword) ? one(value) : value];
  });
  return Object.fromEntries(changed);
}

/** Each schema says of what type it is. Where there is a choice, its members do. */
export function typedSchema(schema: Schema): Schema {
  if ('$ref' in schema) return schema;
  // The schema is spread last, so a type of its own wins over the inferred one.
  if (!Array.isArray(schema.anyOf)) return withInner({ type: typeOf(schema), ...schema }, typedSchema);
  const { type, anyOf, ...rest } = schema;
  const choices = recordsOf<Schema>(anyOf).map((choice) => ({ type: type ?? typeOf(choice), ...choice }));
  return withInner({ ...rest, anyOf: choices }, typedSchema);
}

function typeOf({ enum: choices, const: only, properties, items }: Schema): string {
  if (properties) return 'object';
  if (items) return 'array';
  // Null says nothing about the type: ['a', null] gives string, [1, 2] integer, [1, 2.5] number,
  // ['a', 1] string.
  const values = (Array.isArray(choices) ? choices : [only]).filter((value) => value !== null);
  // every() holds for an empty list, so without the length check [null] would be an integer.
  if (values.length > 0 && values.every(Number.isInteger)) return 'integer';
  const types = new Set(values.map((value) => typeof value));
  const [type] = types;
  return types.size === 1 && (type === 'number' || type === 'boolean') ? type : 'string';
}

const MAX_DEPTH = 4; // schemas may hold themselves

/** Only what every service knows: no references, no choices of types, no rules for values. */
export function plainSchema(schema: Schema, root = schema, depth = 0): Schema {
  const { description, properties, items, required, enum: choices, ...rest } = resolved(schema, root);
  const type = plainType({ ...rest, properties, items, enum: choices });
  const about = { type, ...(asText(description) && { description }) };
  const inner = (value: unknown): Schema => plainSchema(recordOf(value), root, depth + 1);
  // Ends the descent into a schema that holds itself: the root has depth 0, and whatever lies four
  // levels below it becomes a string.
  if (depth >= MAX_DEPTH) return { ...about, type: 'string' };
  if (type === 'array') return { ...about, items: inner(items) };
  if (type === 'object') {
    const known = Object.entries(recordOf(properties)).map(([name, value]) => [name, inner(value)] as const);
    const names = known.map(([name]) => name);
    // A required name without a property would ask for something the schema doesn't describe.
    const needed = Array.isArray(required) ? required.filter((name) => names.includes(name)) : [];
    return { ...about, properties: Object.fromEntries(known), ...(needed.length > 0 && { required: needed }) };
  }
  const texts = Array.isArray(choices) ? choices.filter((choice) => typeof choice === 'string' && choice !== '') : [];
  return { ...about, ...(type === 'string' && texts.length > 0 && { enum: texts }) };
}

function plainType(schema: Schema): string {
  const types = [schema.type].flat().map(asText);
  // ['null', 'array'] gives array.
  return types.find((type) => type && type !== 'null') ?? typeOf(schema);
}

/** With what it refers to, and the first of its choices that isn't null. */
function resolved({ $ref, anyOf, oneOf, allOf, ...own }: Schema, root: Schema, depth = 0): Schema {
  // A reference that leads back to itself would never end otherwise.
  if (depth > MAX_DEPTH) return own;
  // '#/$defs/node' becomes ['$defs', 'node'], the steps down from the root.
  const path = asText($ref).split('/').slice(1);
  const named = path.length > 0 ? path.reduce<unknown>((place, name) => recordOf(place)[name], root) : null;
  const choice = recordsOf<Schema>(anyOf ?? oneOf).find(({ type }) => type !== 'null');
  const parts = recordsOf<Schema>([named, choice, ...recordsOf(allOf)]);
  // Later parts win: the schema's own keywords override those of its reference, its choice and
  // allOf.
  const whole: Schema = Object.assign({}, ...parts.map((part) => resolved(part, root, depth + 1)), own);
  // A const becomes an enum of one, so that a fixed text outlives the flattening.
  return own.const === undefined ? whole : { ...whole, enum: [own.const] };
}
