/** "lodash" for "lodash/fp", "@scope/name" for "@scope/name/deep". */
export const packageOf = (specifier: string): string =>
  specifier.split('/', specifier.startsWith('@') ? 2 : 1).join('/');
