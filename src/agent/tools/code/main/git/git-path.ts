/** A path as git prints it: in quotes, byte by byte, when it holds more than plain characters. */
export function unquoteGitPath(path: string): string {
  if (!path.startsWith('"')) return path;
  const bytes = path
    .slice(1)
    .replace(/(?<!\\)((?:\\\\)*)"$/, '$1')
    .match(/\\[0-3][0-7]{2}|\\["\\]|[^\\]+|\\/g);
  const decoded = (bytes ?? []).map((part) => {
    if (/^\\\d/.test(part)) return Buffer.from([Number.parseInt(part.slice(1), 8)]);
    return Buffer.from(/^\\["\\]$/.test(part) ? part.slice(1) : part);
  });
  return Buffer.concat(decoded).toString();
}
