const byNumbers = new Intl.Collator('en', { numeric: true });

/** Those of the names that are versions, such as "v20.1.0", the highest first. */
export function newestVersions(names: readonly string[]): string[] {
  return names.filter((name) => /^v?\d+\./.test(name)).sort((a, b) => byNumbers.compare(b, a));
}
