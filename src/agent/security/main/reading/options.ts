export const nameSet = (names: string): ReadonlySet<string> => new Set(names.split(' '));

/**
 * The options that a program may get, by letter or by whole name. ":" behind one: it takes a value, in the same word or
 * the next; "=": only in the same word; "?": a value in the same word may follow. "#": a number such as "-5".
 */
export interface OptionTable {
  letters: ReadonlyMap<string, string>;
  names: ReadonlyMap<string, string>;
}

export interface Option {
  name: string;
  value: string | null;
}

/** What a program gets: its options, and the rest. */
export interface Arguments {
  options: Option[];
  operands: string[];
  /** Those of the operands that stand behind "--"; null without one. */
  behind: string[] | null;
}

export function optionTable(letters = '', names = ''): OptionTable {
  return {
    letters: new Map([...letters.matchAll(/([^\s:=?])([:=?]?)/g)].map(([, letter, kind]) => [letter!, kind!])),
    names: new Map([...names.matchAll(/([^\s:=?]+)([:=?]?)/g)].map(([, name, kind]) => [name!, kind!])),
  };
}

/** null when a word isn't in the table: a program could take it for anything. */
export function parseArguments(words: readonly string[], table: OptionTable): Arguments | null {
  const parsed: Arguments = { options: [], operands: [], behind: null };
  const rest = [...words];
  for (let word = rest.shift(); word !== undefined; word = rest.shift()) {
    if (word === '--') {
      parsed.behind = rest.splice(0);
      parsed.operands.push(...parsed.behind);
    } else if (!/^-./.test(word)) parsed.operands.push(word);
    else if (/^-\d+$/.test(word) && table.letters.has('#')) parsed.options.push({ name: word.slice(1), value: null });
    else {
      const options = word.startsWith('--') ? longOption(word, rest, table) : shortOptions(word, rest, table);
      if (!options) return null;
      parsed.options.push(...options);
    }
  }
  return parsed;
}

function longOption(word: string, rest: string[], { names }: OptionTable): Option[] | null {
  const [, name = '', value = null] = /^--([^=]+)(?:=(.*))?$/s.exec(word) ?? [];
  const kind = names.get(name);
  if (kind === undefined || (kind === '' && value !== null) || (kind === '=' && value === null)) return null;
  if (kind !== ':' || value !== null) return [{ name, value }];
  const next = rest.shift();
  return next === undefined ? null : [{ name, value: next }];
}

function shortOptions(word: string, rest: string[], { letters }: OptionTable): Option[] | null {
  const options: Option[] = [];
  for (let at = 1; at < word.length; at++) {
    const name = word[at]!;
    const kind = letters.get(name);
    const value = word.slice(at + 1);
    if (kind === undefined || (kind === '=' && !value)) return null;
    if (kind === '' || (kind === '?' && !value)) {
      options.push({ name, value: null });
      continue;
    }
    const given = value || rest.shift();
    if (given === undefined) return null;
    options.push({ name, value: given });
    break;
  }
  return options;
}

/** One word for each option, so that nobody can take a value for options or the other way round. */
export function optionWords(options: readonly Option[]): string[] {
  return options.flatMap(({ name, value }) => {
    const isLetter = name.length === 1 || /^\d+$/.test(name);
    if (value === null) return [`${isLetter ? '-' : '--'}${name}`];
    if (!isLetter) return [`--${name}=${value}`];
    return value ? [`-${name}${value}`] : [`-${name}`, ''];
  });
}

export const hasOption = ({ options }: Arguments, names: string): boolean =>
  options.some(({ name }) => names.split(' ').includes(name));

export const valuesOf = ({ options }: Arguments, names: string): string[] =>
  options.flatMap(({ name, value }) => (names.split(' ').includes(name) && value !== null ? [value] : []));
