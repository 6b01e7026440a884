/** Options that take the next word, so that it isn't taken for the sub-command. */
const VALUED =
  /^(?:-[CcwHnR]|--(?:git-dir|work-tree|namespace|config-env|prefix|cwd|filter|workspace|context|host|cluster|kubeconfig|repo|profile|region|project|account|subscription))$/;

/** Where the first word stands that is no general option. */
export function placeOfAction(words: readonly string[]): number {
  let at = 0;
  while (words[at]?.startsWith('-') && !/^-S/.test(words[at]!)) at += VALUED.test(words[at]!) ? 2 : 1;
  return at;
}
