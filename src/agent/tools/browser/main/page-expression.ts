import { Script } from 'node:vm';
import { errorMessage } from '../../../../base/data/shared/objects';

/** Some tools want a function, and models write one here, too. */
const CALLED = '((value) => (typeof value === "function" ? value() : value))';

function faultIn(script: string): string | null {
  try {
    new Script(script);
    return null;
  } catch (error) {
    return errorMessage(error);
  }
}

/** A script as a page runs it for its value, also one that waits, or that returns it. Throws for what is no script. */
export function pageExpression(script: string): string {
  const value = `${CALLED}((${script.replace(/[;\s]+$/, '')}\n))`;
  const ways = [value, script, `(async () => ${value})()`];
  // Without it, a body has no value.
  if (/\breturn\b/.test(script)) ways.push(`(async () => {${script}\n})()`);
  const way = ways.find((one) => faultIn(one) === null);
  if (way === undefined) throw new Error(`脚本执行失败：${faultIn(script)}`);
  return way;
}
