const UPDATE_VERSION = /^\d{1,3}\.\d{1,3}\.\d{1,3}$/;
const SHA512_BASE64 = /^[A-Za-z0-9+/]{86}==$/;

/** Answers of the update server. Nothing in them is sure before the signature was checked. */
export interface SignedManifest {
  version?: unknown;
  releaseDate?: unknown;
  releaseNotes?: unknown;
  signature?: unknown;
  signature2?: unknown;
}

export interface Package {
  url?: unknown;
  /** Base64 */
  sha512?: unknown;
  /** Bytes */
  size?: unknown;
}

export interface UpdateManifest extends SignedManifest, Package {}

export type MacArch = 'arm64' | 'x64';
/** The order in which the signature covers them. */
export const MAC_ARCH_ORDER: readonly MacArch[] = ['arm64', 'x64'];

export interface MacUpdateManifest extends SignedManifest {
  files?: { [Arch in MacArch]?: Package & { name?: unknown } };
}

export interface CheckedPackage {
  url: string;
  sha512: string;
  /** 0: not given. */
  size: number;
}

export const isUpdateVersion = (version: unknown): version is string =>
  typeof version === 'string' && UPDATE_VERSION.test(version);

/** What can be downloaded and checked, or null. */
export function checkedPackage(file: Package | undefined): CheckedPackage | null {
  const { url, sha512, size } = file ?? {};
  if (typeof url !== 'string' || typeof sha512 !== 'string' || !SHA512_BASE64.test(sha512)) return null;
  return { url, sha512, size: Number.isInteger(size) && Number(size) > 0 ? Number(size) : 0 };
}

/** 1: a is newer, -1: older, 0: the same. Groups count as numbers, so 0.2.10 is newer than 0.2.9. */
export function compareUpdateVersion(a: string, b: string): -1 | 0 | 1 {
  const [left, right] = [a, b].map((version) => version.split('.').map(Number));
  for (let i = 0; i < 3; i++) {
    const difference = (left?.[i] ?? 0) - (right?.[i] ?? 0);
    if (difference) return difference > 0 ? 1 : -1;
  }
  return 0;
}
