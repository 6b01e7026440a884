/** "999ms", "1.5s", "2m 5s" */
export function elapsedText(ms: number): string {
  if (ms < 1000) return `${ms}ms`;
  if (ms < 60_000) return `${(ms / 1000).toFixed(1)}s`;
  // 125000 gives "2m 5s": two full minutes, 5000 ms left.
  return `${Math.floor(ms / 60_000)}m ${Math.floor((ms % 60_000) / 1000)}s`;
}
