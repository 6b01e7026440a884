/** The tokens of one task, such as "[[SEC:0007]]", and what they stand for. Lives in memory only. */
export interface SessionMap {
  /** The last number given. */
  seq: number;
  /** Token to plain text. */
  readonly pairs: Map<string, string>;
  /** Plain text to token. */
  readonly reverse: Map<string, string>;
}
