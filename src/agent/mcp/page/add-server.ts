/*
 * Drives the form that adds a server by hand: opens and hides it, turns its five fields into one
 * input and sends that to the main process over `mcp-server-add`. The address and command fields
 * also take a pasted piece of configuration, whose entry then stands in for the single fields.
 * `initServerForm` looks up the fields while it binds them, so the form has to be in the document
 * by then.
 */
import { byId, onClick } from '../../../base/dom/page/elements';
import { onEnter } from '../../../base/dom/page/keys';
import { holdsUnread } from '../../../base/dom/page/read-fields';
import { bridge } from '../../../shell/bridge/page/bridge';
import type { McpServerInput } from '../../../shell/bridge/shared/types/agent';
import { type Say, setStatus } from '../../../shell/settings/page/status-line';
import { whileBusy } from '../../../shell/ui/page/busy';
import { keepFields } from '../../../shell/ui/page/kept-fields';
import { readArguments, readServers } from '../shared/argument-text';
import { reportChange } from './changes';

/**
 * `read` takes the values apart by position, so a change of this order has to be made there too.
 * Each name is also the end of an element's id.
 */
const FIELDS = ['name', 'url', 'command', 'args', 'timeout'] as const;
const field = (name: (typeof FIELDS)[number]): HTMLInputElement => byId(`mcp-server-${name}`, HTMLInputElement)!;
const form = (): HTMLElement => byId('mcp-server-form')!;
const say: Say = (state, text) => setStatus(byId('mcp-server-status'), state, text);

/** Any server, by its address or by the command that starts it. The main process checks what is typed. */
export function initServerForm(): void {
  onClick('mcp-server-add', () => {
    form().hidden = !form().hidden;
    say('', '');
    if (form().hidden) return;
    form().scrollIntoView({ block: 'nearest', behavior: 'smooth' });
    field('name').focus({ preventScroll: true });
  });
  // What was typed is there again the next time.
  onClick('mcp-server-cancel', () => {
    form().hidden = true;
  });
  onClick('mcp-server-save', save);
  for (const name of FIELDS) onEnter(field(name), save);
  keepFields('mcp-server-form', FIELDS.map(field));
}

function close(): void {
  form().hidden = true;
  for (const name of FIELDS) field(name).value = '';
}

/** A text: what is to be answered first. */
function read(): McpServerInput | string {
  const [name, url, command, more, timeout] = FIELDS.map((each) => field(each).value.trim()) as string[];
  // Plain text such as `npx -y x` gives no servers, and the fields are then used as they stand.
  const written = [url!, command!].flatMap(readServers);
  // Among several servers the name field has to match one exactly; a single one is taken whatever
  // the name, which then renames it.
  const meant = written.length > 1 ? written.find((server) => server.name === name) : written[0];
  // A typed name or timeout wins over the entry's own; an empty timeout spreads "" and so adds
  // nothing.
  if (meant) return { ...meant.entry, name: name || meant.name, ...(timeout && { timeout: Number(timeout) }) };
  if (written.length > 0) {
    const names = written.map((server) => server.name).join('、');
    return `这段配置里有 ${written.length} 个服务器：${names}。要加哪一个？把它的名字填进「服务器名」再保存`;
  }
  return {
    name,
    ...(url && { url }),
    ...(command && { command, args: readArguments(more!) }),
    ...(timeout && { timeout: Number(timeout) }),
  };
}

const save = (): unknown => whileBusy(byId('mcp-server-save')!, add);

async function add(): Promise<void> {
  if (holdsUnread(form())) return;
  const server = read();
  if (typeof server === 'string') {
    say('error', server);
    field('name').focus();
    return;
  }
  const request = bridge!.ipc.invoke('mcp-server-add', server);
  // The fields are emptied on success alone, so a refused input stays to be corrected.
  if (await reportChange(request, say, { done: '', failed: '添加失败' })) close();
}
