/** The time limit that a model means, in ms; undefined for none. Many write seconds, and nobody gives work less than one. */
export function limitIn(value: unknown): number | undefined {
  const given = Number(value);
  if (!(given > 0)) return undefined;
  return given < 1000 ? given * 1000 : given;
}
