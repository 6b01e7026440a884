import type { Call, Line } from './calls';
import { filesOf } from './files-of';
import { fits } from './programs/fits';
import { isTried } from './programs/tasks';
import { isOpen } from './values';

/** Calls with which scripts delete files. */
const DELETES_BY_SCRIPT =
  /\b(?:rmtree|remove_tree|removedirs|rimraf|unlink(?:Sync)?|(?:rm(?:dir)?|remove)Sync|rm_rf?|(?:os|fs|promises)\.(?:remove|rm|rmdir)|File\.delete|to delete)\b|['"]rm[ '"]/;

/**
 * Whether a line belongs to those that are asked for whatever is granted: it deletes, throws work away, acts as
 * administrator, installs for the whole system, publishes, or runs what nobody has seen. So does one of which nobody can
 * tell beforehand which file it writes, and one that is too long to be judged.
 */
export const isRedLine = ({ calls, runsUnseen, isTooLong }: Line): boolean =>
  runsUnseen || isTooLong || calls.some(isRed);

const isRed = (call: Call): boolean =>
  fits(call.row.red, call) ||
  (fits(call.row.deploys, call) && !isTried(call)) ||
  call.scripts.some((script) => DELETES_BY_SCRIPT.test(script)) ||
  sendsUnknown(call) ||
  filesOf(call).some((file) => file.isOpen && file.does !== 'read');

/** Whether a file is sent away of which nobody can tell beforehand which one it is: it may hold secrets. */
function sendsUnknown({ own, platform, row }: Call): boolean {
  const isSent = (text: string, before = ''): boolean =>
    /^(?:-\w)?[@<]|=[@<]|^--(?:upload|post|body)-file=/.test(text) ||
    /^(?:-[a-zA-Z]*T|--(?:upload|post|body)-file)$/.test(before);
  return (
    row.sends !== undefined &&
    own.some((word, at) => isSent(word.text, own[at - 1]?.text) && (isOpen(word, platform) || word.text.includes('{}')))
  );
}
