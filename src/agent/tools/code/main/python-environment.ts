import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';

const [PROGRAMS, PYTHON] = process.platform === 'win32' ? ['Scripts', 'python.exe'] : ['bin', 'python'];
const FOLDERS = ['.venv', 'venv', 'env'];

/** What makes Python's programs work with the packages of the project, not with those of the whole computer. */
export function pythonEnvironment(folder: string): NodeJS.ProcessEnv {
  const own = FOLDERS.map((name) => join(folder, name)).find((place) => existsSync(join(place, PROGRAMS, PYTHON)));
  if (!own) return {};
  const programs = join(own, PROGRAMS);
  return {
    VIRTUAL_ENV: own,
    PATH: [programs, process.env.PATH].filter(Boolean).join(delimiter),
    // Some environments have no pip of their own.
    PIP_PYTHON: join(programs, PYTHON),
  };
}
