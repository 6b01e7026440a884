/*
 * Lets the user choose a path by running a dialog program of the system: `osascript` on macOS,
 * PowerShell on Windows, elsewhere `zenity` or else `kdialog`. `openDialog` and `saveDialog` build
 * the commands, `askFirst` tries them in turn, and the chosen path is read from the program's
 * output. Callers get null both for a cancelled dialog and where no program was found.
 */
import { basename } from 'node:path';
import type { HostDialogs } from '../host';
import { type Command, forAppleScript, forPowerShell, powerShell, runScript } from './scripts';

type OpenOptions = Parameters<HostDialogs['open']>[0];
type SaveOptions = Parameters<HostDialogs['save']>[0];
type Filters = NonNullable<OpenOptions['filters']>;

/** Runs a dialog program. null: the user cancelled; undefined: the system has no such program. */
async function ask(command: Command): Promise<string | null | undefined> {
  try {
    // The lookbehind keeps a lone root: "/Users/li/\n" becomes "/Users/li", but "/\n" stays "/". A
    // code other than 0 and empty output both count as cancelled.
    const { code, out } = await runScript(command);
    // macOS ends the path of a folder with a slash.
    return (code === 0 && out.replace(/(?<=.)\/?\r?\n$/, '')) || null;
  } catch {
    return undefined;
  }
}

async function askFirst(...commands: Command[]): Promise<string | null> {
  // Only undefined leads on to the next program. A cancelled dialog gives null and ends the loop,
  // or the user would have to cancel a second one.
  for (const command of commands) {
    const answer = await ask(command);
    if (answer !== undefined) return answer;
  }
  console.warn('[host] 没有找到选择文件的程序，请安装其中之一:', commands.map(([program]) => program).join('、'));
  return null;
}

/** The dialog belongs to a window on top of all, or it would open behind the browser's. */
function windowsDialog(kind: string, settings: Record<string, string>, result: string): Command {
  // Only the values are quoted; `kind`, `result` and the names of the settings enter the script as
  // they are, so they have to be constants from the code.
  const lines = Object.entries(settings).map(([name, value]) => `$d.${name} = ${forPowerShell(value)};`);
  return powerShell(
    `Add-Type -AssemblyName System.Windows.Forms; $d = New-Object System.Windows.Forms.${kind}; ${lines.join(' ')} if ($d.ShowDialog((New-Object System.Windows.Forms.Form -Property @{ TopMost = $true })) -eq 'OK') { $d.${result} }`,
  );
}

const patterns = ({ extensions }: Filters[number]): string[] => extensions.map((extension) => `*.${extension}`);
/**
 * Images with png and jpg become `Images|*.png;*.jpg`. Without filters the setting is left out
 * altogether.
 */
const windowsFilter = (filters: Filters): Record<string, string> =>
  filters.length > 0
    ? { Filter: filters.map((filter) => `${filter.name}|${patterns(filter).join(';')}`).join('|') }
    : {};
/**
 * One argument for each filter, such as `--file-filter=Images | *.png *.jpg`.
 */
const zenityFilters = (filters: Filters): string[] =>
  filters.map((filter) => `--file-filter=${filter.name} | ${patterns(filter).join(' ')}`);
/**
 * All filters share one argument, such as `Images (*.png *.jpg)`; an empty list adds no argument.
 */
const kdialogFilter = (filters: Filters): string[] =>
  filters.length > 0 ? [filters.map((filter) => `${filter.name} (${patterns(filter).join(' ')})`).join('|')] : [];

/** No system offers files and folders in one dialog: whoever takes both gets folders. */
export function openDialog({ properties, title = 'Lorwen', filters = [] }: OpenOptions): Promise<string | null> {
  const folder = properties.includes('openDirectory');
  if (process.platform === 'darwin') {
    const types = filters.flatMap(({ extensions }) => extensions).map(forAppleScript);
    // AppleScript takes one list of types, so the filters' names are lost; `choose folder` knows
    // no types.
    const only = types.length > 0 && !folder ? ` of type {${types.join(', ')}}` : '';
    const choose = `choose ${folder ? 'folder' : 'file'} with prompt ${forAppleScript(title)}${only}`;
    return askFirst(['osascript', ['-e', `POSIX path of (${choose})`]]);
  }
  if (process.platform === 'win32') {
    if (folder) return askFirst(windowsDialog('FolderBrowserDialog', { Description: title }, 'SelectedPath'));
    return askFirst(windowsDialog('OpenFileDialog', { Title: title, ...windowsFilter(filters) }, 'FileName'));
  }
  if (folder)
    return askFirst(
      ['zenity', ['--file-selection', '--directory', `--title=${title}`]],
      ['kdialog', ['--title', title, '--getexistingdirectory', '.']],
    );
  // The "." for `kdialog` is the folder to start in. It has to be there, since the filter is
  // recognised by its place after it.
  return askFirst(
    ['zenity', ['--file-selection', `--title=${title}`, ...zenityFilters(filters)]],
    ['kdialog', ['--title', title, '--getopenfilename', '.', ...kdialogFilter(filters)]],
  );
}

export function saveDialog({ title = 'Lorwen', defaultPath = '', filters = [] }: SaveOptions): Promise<string | null> {
  if (process.platform === 'darwin') {
    // `default name` takes a bare file name, so the folder in `defaultPath` is dropped.
    const name = forAppleScript(basename(defaultPath));
    const choose = `choose file name with prompt ${forAppleScript(title)} default name ${name}`;
    return askFirst(['osascript', ['-e', `POSIX path of (${choose})`]]);
  }
  if (process.platform === 'win32') {
    const settings = { Title: title, FileName: defaultPath, ...windowsFilter(filters) };
    return askFirst(windowsDialog('SaveFileDialog', settings, 'FileName'));
  }
  return askFirst(
    [
      'zenity',
      ['--file-selection', '--save', '--confirm-overwrite', `--title=${title}`, `--filename=${defaultPath}`].concat(
        zenityFilters(filters),
      ),
    ],
    ['kdialog', ['--title', title, '--getsavefilename', defaultPath || '.', ...kdialogFilter(filters)]],
  );
}
