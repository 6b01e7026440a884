import { FILE_ROWS } from './files';
import { NETWORK_ROWS } from './network';
import { PROJECT_ROWS } from './projects';
import type { Row } from './row';
import { SHELL_ROWS } from './shell';
import { changesTables, deploysByName } from './tasks';

const TABLE = new Map<string, Row>();
for (const [names, row] of [...SHELL_ROWS, ...FILE_ROWS, ...PROJECT_ROWS, ...NETWORK_ROWS]) {
  for (const name of names.split(' ')) {
    if (TABLE.has(name)) throw new Error(`Two rows for ${name}`);
    TABLE.set(name, row);
  }
}

/** What is known of a program, also where its version belongs to the name: "python3.12". */
export const rowOf = (name: string): Row | undefined => TABLE.get(name) ?? TABLE.get(name.replace(/-?\d[\d.]*$/, ''));

/** Of all others it is known what usual names say. */
export const UNKNOWN: Row = { red: changesTables, deploys: deploysByName };
/** What a project brings along isn't judged. */
export const TASK: Row = { ...UNKNOWN, opens: 'given' };
