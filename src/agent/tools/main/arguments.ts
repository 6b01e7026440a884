import { quoteLongNumbers } from '../../../base/data/shared/exact-json';
import { isRecord, type JsonRecord, ownValue, parseJson, recordOf } from '../../../base/data/shared/objects';

/** JSON Schema, as far as models understand it and as calls are checked by it: the properties at the top. */
export interface InputSchema {
  type?: 'object';
  properties?: Record<string, PropertySchema>;
  required?: readonly string[];
}

export interface PropertySchema {
  type?: string;
  enum?: readonly unknown[];
  description?: string;
  [more: string]: unknown;
}

interface Values {
  string: string;
  number: number;
  integer: number;
  boolean: boolean;
  array: unknown[];
  object: JsonRecord;
}

type ValueOf<Property> = Property extends { enum: readonly (infer Choice)[] }
  ? Choice
  : Property extends { type: infer Type extends keyof Values }
    ? Values[Type]
    : unknown;

type RequiredOf<Schema> = Schema extends { required: readonly (infer Name)[] } ? Name : never;

/** The arguments of a call, checked and converted. Models also write null for what they leave out. */
export type ArgumentsOf<Schema extends InputSchema> = InputSchema extends Schema
  ? JsonRecord
  : {
      [Name in keyof Schema['properties']]:
        | ValueOf<Schema['properties'][Name]>
        | (Name extends RequiredOf<Schema> ? never : null | undefined);
    };

type Checked = { value: unknown } | { error: string };

const MAX_SHOWN = 80; // characters

/** Why a model's arguments are refused, or null. */
export function validateArguments(schema: InputSchema, args: unknown): string | null {
  const given = isRecord(args) ? args : {};
  const required: readonly string[] = Array.isArray(schema.required) ? schema.required : [];
  const missing = required.find((key) => (ownValue(given, key) ?? null) === null);
  if (missing !== undefined) return `Missing required parameter: ${missing}`;
  for (const [, checked] of checkEach(schema, given)) if ('error' in checked) return checked.error;
  return null;
}

/** The arguments with what converts without loss converted; the model's own object stays as it is. */
export function coerceArguments(schema: InputSchema, args: JsonRecord): JsonRecord {
  if (!isRecord(args)) return args;
  const converted = checkEach(schema, args).flatMap(([key, checked]) =>
    'value' in checked && checked.value !== args[key] ? [[key, checked.value]] : [],
  );
  return converted.length > 0 ? { ...args, ...Object.fromEntries(converted) } : args;
}

/** Servers outside leave null where they mean nothing. */
function checkEach({ properties }: InputSchema, args: JsonRecord): [key: string, checked: Checked][] {
  return Object.entries(recordOf(properties))
    .filter(([key]) => (ownValue(args, key) ?? null) !== null)
    .map(([key, property]) => [key, checkProperty(key, args[key], recordOf(property))]);
}

function checkProperty(key: string, value: unknown, property: PropertySchema): Checked {
  const { type, enum: members } = property;
  if (members && members.length > 0 && !members.includes(value))
    return {
      error: `Invalid value for parameter "${key}": must be one of [${members.join(', ')}], got ${shown(value)}`,
    };
  const fitting = type === undefined ? value : convert(value, type);
  if (fitting !== undefined) return { value: fitting };
  const kind = Array.isArray(value) ? 'array' : typeof value;
  return { error: `Invalid type for parameter "${key}": expected ${type}, got ${kind} (${shown(value)})` };
}

/** The value as the declared type has it; undefined when it does not fit at all. */
function convert(value: unknown, type: string): unknown {
  switch (type) {
    case 'string':
      return typeof value === 'object' ? undefined : String(value);
    case 'number':
      return numberOf(value);
    case 'integer': {
      const number = numberOf(value);
      return Number.isInteger(number) ? number : undefined;
    }
    case 'boolean':
      return ownValue({ true: true, 1: true, false: false, 0: false }, booleanWord(value));
    case 'array': {
      const list = structureOf(value);
      return Array.isArray(list) ? list : undefined;
    }
    case 'object': {
      const record = structureOf(value);
      return isRecord(record) ? record : undefined;
    }
    default:
      return value;
  }
}

/** Many models write lists and objects within the arguments as the text of their JSON. */
export const structureOf = (value: unknown): unknown =>
  typeof value === 'string' ? parseJson(quoteLongNumbers(value)) : value;

function numberOf(value: unknown): number | undefined {
  if (typeof value === 'number') return value;
  const number = typeof value === 'string' && value.trim() ? Number(value) : Number.NaN;
  return Number.isFinite(number) ? number : undefined;
}

const booleanWord = (value: unknown): string => (typeof value === 'object' ? '' : String(value).trim().toLowerCase());

function shown(value: unknown): string {
  const text = Number.isNaN(value) ? 'NaN' : (JSON.stringify(value) ?? String(value));
  return text.length > MAX_SHOWN ? `${text.slice(0, MAX_SHOWN - 3)}...` : text;
}
