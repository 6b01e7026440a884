/** ".env", ".env.local" … in any letter case. */
export function isEnvFileName(name: string): boolean {
  return /^\.env(?:\.|$)/i.test(name);
}

/** A name that no agent may touch, of a file or a folder. */
export const isSecretName = (name: string): boolean => isEnvFileName(name) || name.toLowerCase() === '.ssh';

const USUAL_NAMES = [
  '.env',
  '.ssh',
  ...['local', 'development', 'production', 'staging', 'test'].map((name) => `.env.${name}`),
];

const MAX_PARTS = 200;
/** No name of a file is longer. */
const MAX_PATTERN = 1000;

/** A secret name that a wildcard pattern fits, or null. `live` is as long as `pattern`, blank where it is meant literally. */
export function secretNameFitting(pattern: string, live = pattern): string | null {
  const parts = pattern.length > MAX_PATTERN ? null : wildcards(pattern, live);
  // Nobody writes such a name: it only hides what it fits.
  if (!parts || parts.length > MAX_PARTS) return '.env';
  const fits = (count: number, name: string): boolean =>
    new RegExp(`^${parts.slice(0, count).join('')}$`, 'i').test(name);
  const usual = USUAL_NAMES.find((name) => fits(parts.length, name));
  if (usual || !pattern.startsWith('.')) return usual ?? null;
  // Anything can stand behind ".env.".
  return parts.some((_, at) => fits(at + 1, '.env.')) ? pattern : null;
}

/** One expression for each character or wildcard. */
function wildcards(pattern: string, live: string): string[] {
  const parts: string[] = [];
  for (let at = 0; at < pattern.length; at++) {
    const set = /^(?:\[.[^\]]*\]|\{[^}]*\})/.exec(live.slice(at))?.[0];
    if (set) {
      parts.push(set.startsWith('[') ? '.' : '.*');
      at += set.length - 1;
    } else if (live[at] === '*') {
      if (parts.at(-1) !== '.*') parts.push('.*');
    } else parts.push(live[at] === '?' ? '.' : pattern[at]!.replace(/\W/, '\\$&'));
  }
  return parts;
}
