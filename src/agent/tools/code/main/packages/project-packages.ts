import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { recordOf } from '../../../../../base/data/shared/objects';
import { readJsonFile } from '../../../../../base/files/main/json-file';
import { type Manager, withoutVersion } from './package-command';

const MANIFEST = 'package.json';

export const isOfNode = (manager: Manager): boolean => manager !== 'pip' && manager !== 'go';

export const hasManifest = (folder: string): boolean => existsSync(join(folder, MANIFEST));

/**
 * Without a manifest of its own a folder counts as part of the project above it, which would get the packages. Gives what
 * takes the new one back.
 */
export function beginProject(folder: string): () => void {
  if (hasManifest(folder)) return () => {};
  const path = join(folder, MANIFEST);
  writeFileSync(path, '{\n  "private": true\n}\n');
  return () => rmSync(path, { force: true });
}

/** What a Node project names as its own. */
function ownPackages(folder: string): ReadonlySet<string> {
  const read = readJsonFile(join(folder, MANIFEST));
  const manifest = recordOf(read.state === 'there' ? read.value : null);
  const kinds = ['dependencies', 'devDependencies', 'optionalDependencies', 'peerDependencies'];
  return new Set(kinds.flatMap((kind) => Object.keys(recordOf(manifest[kind]))));
}

/** Those that only other packages have brought along: a manager leaves them, and ends well. */
export function broughtAlong(folder: string, packages: readonly string[]): string[] {
  const own = ownPackages(folder);
  return packages.map(withoutVersion).filter((name) => !own.has(name));
}

/** Those that the project doesn't have. pip alone knows what is installed, and says so. */
export function notInProject(folder: string, manager: Manager, packages: readonly string[]): string[] {
  if (manager === 'pip') return [];
  const names = packages.map(withoutVersion);
  if (manager === 'go') {
    const path = join(folder, 'go.mod');
    const known = existsSync(path) ? readFileSync(path, 'utf8').split(/\s+/) : [];
    return names.filter((name) => !known.some((module) => name === module || name.startsWith(`${module}/`)));
  }
  return broughtAlong(folder, names).filter((name) => !existsSync(join(folder, 'node_modules', name)));
}
