/** The `file:` address of a file in a folder of this system; its name may hold any character. */
export function fileAddress(folder: string, name: string): string {
  const isWindows = /^[A-Za-z]:|^\\\\/.test(folder);
  const parts = (isWindows ? folder.replaceAll('\\', '/') : folder).split('/').filter(Boolean);
  const path = [...parts, name]
    .map(encodeURIComponent)
    .join('/')
    .replace(/^([A-Za-z])%3A/, '$1:');
  // A share's first part is its host.
  return folder.startsWith('\\\\') ? `file://${path}` : `file:///${path}`;
}
