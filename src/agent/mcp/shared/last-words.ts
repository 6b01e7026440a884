const NPM = /^npm (?:error|ERR!) /;
/** What npm tells before the reason. */
const NPM_DETAILS = /^npm (?:error|ERR!) (?:code|errno|syscall|path|dest) /;
/** How programs of most languages begin the line that names an error. */
const ERROR = /^(?:[\w.]*(?:Error|Exception)|error|fatal|panic)\b.*?:/i;

/** The line in which a program that ended says why; "" when it said nothing. */
export function lastWords(output: string): string {
  const lines = output.split(/\r?\n/).map((line) => line.trimEnd());
  const said = lines.filter(Boolean);
  const reason =
    said.find((line) => NPM.test(line) && !NPM_DETAILS.test(line)) ??
    said.findLast((line) => ERROR.test(line)) ??
    said.at(-1) ??
    '';
  return reason.replace(NPM, '').trim();
}
