import { execFile } from 'node:child_process';
import type { HostDialogs } from '../host';

type Options = Parameters<HostDialogs['open']>[0];

/** Runs a dialog program; null when the user cancelled or the system has no such program. */
function ask(program: string, args: string[]): Promise<string | null> {
  return new Promise((done) => {
    execFile(program, args, { windowsHide: false }, (error, output) => done(error ? null : output.trim() || null));
  });
}

const onlyFolders = ({ properties }: Options): boolean =>
  properties.includes('openDirectory') && !properties.includes('openFile');

/** PowerShell and AppleScript take texts between quotes; the titles are our own, the paths come from the dialog. */
const quoted = (text: string, quote: string): string => quote + text.replaceAll(quote, '') + quote;

export function openDialog(options: Options): Promise<string | null> {
  const title = options.title ?? 'Lorwen';
  const folder = onlyFolders(options);
  if (process.platform === 'darwin') {
    const choose = `choose ${folder ? 'folder' : 'file'} with prompt ${quoted(title, '"')}`;
    return ask('osascript', ['-e', `POSIX path of (${choose})`]);
  }
  if (process.platform === 'win32') {
    const kind = folder ? 'FolderBrowserDialog' : 'OpenFileDialog';
    const result = folder ? 'SelectedPath' : 'FileName';
    const script = `Add-Type -AssemblyName System.Windows.Forms; $d = New-Object System.Windows.Forms.${kind}; if ($d.ShowDialog() -eq 'OK') { $d.${result} }`;
    return ask('powershell', ['-NoProfile', '-STA', '-Command', script]);
  }
  return ask('zenity', ['--file-selection', `--title=${title}`, ...(folder ? ['--directory'] : [])]);
}

export function saveDialog({
  title = 'Lorwen',
  defaultPath = '',
}: Parameters<HostDialogs['save']>[0]): Promise<string | null> {
  if (process.platform === 'darwin') {
    const choose = `choose file name with prompt ${quoted(title, '"')} default name ${quoted(defaultPath, '"')}`;
    return ask('osascript', ['-e', `POSIX path of (${choose})`]);
  }
  if (process.platform === 'win32') {
    const script = `Add-Type -AssemblyName System.Windows.Forms; $d = New-Object System.Windows.Forms.SaveFileDialog; $d.FileName = ${quoted(defaultPath, "'")}; if ($d.ShowDialog() -eq 'OK') { $d.FileName }`;
    return ask('powershell', ['-NoProfile', '-STA', '-Command', script]);
  }
  return ask('zenity', [
    '--file-selection',
    '--save',
    '--confirm-overwrite',
    `--title=${title}`,
    `--filename=${defaultPath}`,
  ]);
}
