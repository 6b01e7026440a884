import { ExactNumber, isLongNumber } from '../../../base/data/shared/exact-json';
import { isRecord, type JsonRecord, recordOf } from '../../../base/data/shared/objects';

/**
 * A call's arguments with all digits of its long numbers, which are texts until here, where the server's schema asks for
 * a number.
 */
export function withExactNumbers(value: unknown, schema: unknown, root = schema): unknown {
  const forms = formsOf(recordOf(schema), recordOf(root));
  const types = forms.flatMap(({ type }) => type ?? []);
  if (typeof value === 'string') {
    const isNumber = (types.includes('integer') || types.includes('number')) && !types.includes('string');
    return isNumber && isLongNumber(value) ? new ExactNumber(value) : value;
  }
  if (Array.isArray(value)) {
    const items = forms.find((form) => isRecord(form.items))?.items;
    return value.map((item) => withExactNumbers(item, items, root));
  }
  if (!isRecord(value)) return value;
  const properties = Object.assign({}, ...forms.map((form) => recordOf(form.properties)));
  const others = forms.find((form) => isRecord(form.additionalProperties))?.additionalProperties;
  const exact = ([name, member]: [string, unknown]) => [
    name,
    withExactNumbers(member, Object.hasOwn(properties, name) ? properties[name] : others, root),
  ];
  return Object.fromEntries(Object.entries(value).map(exact));
}

/** What a schema allows: itself and all that it names, each of them once. */
function formsOf(schema: JsonRecord, root: JsonRecord, known: JsonRecord[] = []): JsonRecord[] {
  if (known.includes(schema)) return known;
  known.push(schema);
  const { $ref, anyOf, oneOf, allOf } = schema;
  const named = typeof $ref === 'string' && $ref.startsWith('#/') ? $ref.slice(2).split('/') : null;
  const target = named?.reduce<unknown>((place, name) => recordOf(place)[name], root);
  for (const form of [target, anyOf, oneOf, allOf].flat()) if (isRecord(form)) formsOf(form, root, known);
  return known;
}
