import { asWritten, type Reader } from './call';
import { READERS } from './programs';

/** Not a device, which would have to be waited for. */
const FILE = /^(?!(?:.*[\\/:])?(?:con|prn|aux|(?:com|lpt)\d)(?:[. :]|$))/i;

/** Programs of the system take "-" as well as "/" for a switch. */
const switched =
  (switches: RegExp, operands = FILE, areFiles = true): Reader =>
  (words) => {
    const others = words.filter((word) => !word.startsWith('/'));
    const isClear = others.every((word) => !word.startsWith('-') && operands.test(word));
    if (!isClear || !words.every((word) => !word.startsWith('/') || switches.test(word))) return null;
    // In "a.txt/i" some see a switch behind the name.
    const files = others.flatMap((word) => [word, word.replace(/\/.*/, '')]);
    return { args: [...words], files: areFiles ? files : [] };
  };

const ofNames =
  (reader: Reader): Reader =>
  (words, circumstances) => {
    const call = reader(words, circumstances);
    return call && { ...call, onlyNames: true };
  };

const NOTHING = /(?!)/;
const REPORT = switched(/^\/(?:v|svc|nh|fo)$/i, /^(?:table|list|csv)$/i, false);
const clock = asWritten((words) => words.length === 1 && /^\/t$/i.test(words[0]!));

/** What only reads on Windows. Other machines, which some of them could ask, take a switch that isn't here. */
export const WINDOWS_READERS: ReadonlyMap<string, Reader> = new Map([
  ['dir', ofNames(switched(/^\/(?:a(?::?[dhsrali-]*)|o(?::?[nsegd-]*)|t(?::?[caw])|[bcdlnqrswx4]|-c)$/i))],
  ['type', switched(NOTHING)],
  ['findstr', switched(/^\/(?:[beilmnoprvx]+|c:.*)$/i)],
  ['find', switched(/^\/[vcni]$/i)],
  ['fc', switched(/^\/[abclntuw]$/i)],
  ['tree', ofNames(switched(/^\/[fa]$/i))],
  ['echo', asWritten()],
  ['ver', switched(NOTHING, NOTHING)],
  ['vol', switched(NOTHING, /^[a-z]:$/i, false)],
  ['where', switched(/^\/[qft]$/i, /^[\w.-]+$/, false)],
  ['whoami', switched(/^\/(?:all|user|groups|priv|upn|fqdn|logonid)$/i, NOTHING)],
  ['tasklist', REPORT],
  ['systeminfo', REPORT],
  ['date', clock],
  ['time', clock],
  ['hostname', switched(NOTHING, NOTHING)],
  ['ipconfig', switched(/^\/all$/i, NOTHING)],
  ...['npm', 'node', 'python', 'python3', 'java'].map((name): [string, Reader] => [name, READERS.get(name)!]),
]);
