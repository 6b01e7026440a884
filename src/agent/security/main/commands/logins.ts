import { secretIn } from '../../shared/secret-files';
import type { Line } from './calls';
import { fits } from './programs/fits';

/** Whether a line prints a login, or has a script of its own that names a file with secrets. */
export const showsLogin = ({ calls }: Line): boolean =>
  calls.some((call) => fits(call.row.login, call) || call.scripts.some(namesSecrets));

const namesSecrets = (script: string): boolean =>
  script.split(/[\s'"`()[\]{},;:=+<>|&]+/).some((word) => {
    const secret = secretIn(word);
    return secret !== null && secret.secrecy !== 'maybe';
  });
