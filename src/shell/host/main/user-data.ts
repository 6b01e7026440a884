import { homedir } from 'node:os';
import { join, resolve } from 'node:path';

/** Where the system keeps the data of applications. Both hosts open the same folder. */
export function userDataFolder(): string {
  if (process.env.LORWEN_USER_DATA) return resolve(process.env.LORWEN_USER_DATA);
  if (process.platform === 'darwin') return join(homedir(), 'Library', 'Application Support', 'Lorwen');
  if (process.platform === 'win32') return join(process.env.APPDATA || homedir(), 'Lorwen');
  return join(linuxConfigFolder(), 'Lorwen');
}

export const linuxConfigFolder = (): string => process.env.XDG_CONFIG_HOME || join(homedir(), '.config');
