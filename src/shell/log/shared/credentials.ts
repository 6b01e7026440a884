const EDGE = `(?<=^|[\\s='"@,])`;

export const CREDENTIAL_PATTERNS: readonly (readonly [label: string, pattern: RegExp])[] = [
  ['AWS Access Key', /\bAKIA[A-Z0-9]{16}\b/],
  ['OpenAI/兼容 API Key (sk-)', new RegExp(`${EDGE}sk-[\\w-]{12,}`)],
  ['GitHub Token (ghp_/gho_)', new RegExp(`${EDGE}(?:gh[po]|github_pat)_\\w{20,}`)],
  ['npm Token (npm_)', new RegExp(`${EDGE}npm_[a-zA-Z0-9]{36}`)],
  ['Slack Token (xox*)', new RegExp(`${EDGE}xox[baprs]-[a-zA-Z0-9-]{10,}`)],
  ['Bearer 凭据', /\bBearer\s+[\w.=/+-]{24,}/],
  ['私钥块 (PRIVATE KEY)', /-----BEGIN [A-Z ]*PRIVATE KEY-----(?:.*?-----END [A-Z ]*PRIVATE KEY-----|.*)/s],
];

/** What kind of credential stands in a command, or null. */
export function containsCredential(command: unknown): string | null {
  if (typeof command !== 'string') return null;
  return CREDENTIAL_PATTERNS.find(([, pattern]) => pattern.test(command))?.[0] ?? null;
}
