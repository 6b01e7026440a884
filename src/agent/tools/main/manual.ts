import { recordOf } from '../../../base/data/shared/objects';
import type { InputSchema, PropertySchema } from './arguments';
import type { Tool } from './tool';

/** A schema in the list of a tool that tells the rest with its first answer. */
export function withoutDescriptions<Schema extends InputSchema | PropertySchema>(schema: Schema): Schema {
  const { description: _, properties, items, ...rest } = schema as PropertySchema;
  const bare = ([name, property]: [string, unknown]) => [name, withoutDescriptions(recordOf(property))];
  return {
    ...rest,
    ...(properties !== undefined && { properties: Object.fromEntries(Object.entries(recordOf(properties)).map(bare)) }),
    ...(items !== undefined && { items: withoutDescriptions(recordOf(items)) }),
  } as unknown as Schema;
}

/** Begins the manual of a tool; a conversation that holds this line has had it. */
export const manualTitle = (tool: string): string => `【${tool} 的用法】`;

/** All that a tool would say in the list, had it more than one line there; "" for one that does. */
export function manualOf({ name, brief, description, inputSchema }: Tool): string {
  return brief ? [manualTitle(name), description, ...parameterLines(inputSchema)].join('\n') : '';
}

function parameterLines(schema: object, path = ''): string[] {
  const { properties, items } = recordOf(schema);
  const lines = Object.entries(recordOf(properties)).flatMap(([name, value]) => {
    const property = recordOf(value);
    const line = property.description ? [`- ${path}${name}：${property.description}`] : [];
    return [...line, ...parameterLines(property, `${path}${name}.`)];
  });
  return items === undefined ? lines : [...lines, ...parameterLines(recordOf(items), path)];
}
