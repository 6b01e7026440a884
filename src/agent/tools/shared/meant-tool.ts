import { ownValue } from '../../../base/data/shared/objects';
import { mostAlike } from '../../../chat/models/shared/model-list';
import { ownToolName } from '../../security/shared/tool-meta';

/** What other agents call tools like ours, where the words don't tell. */
const ELSEWHERE: Readonly<Record<string, string>> = {
  run_command: 'bash',
  execute_command: 'bash',
  run_shell_command: 'bash',
  shell: 'bash',
  create_file: 'file_write',
  write_to_file: 'file_write',
  replace_in_file: 'file_edit',
  list_directory: 'file_list',
  list_dir: 'file_list',
  create_directory: 'file_mkdir',
  rename_file: 'file_move',
  remove_file: 'file_delete',
};

/** "functions.readFiles:0" is "read_file". */
const plain = (name: string): string =>
  name
    .replace(/^(?:\w+\.)+|:\d+$/g, '')
    .replace(/(?<=[a-z])(?=[A-Z])|-/g, '_')
    .toLowerCase()
    .replace(/s$/, '');

const wordsOf = (name: string): string[] => plain(name).split('_').sort();

/** The only offered tool that a name can mean, whatever its model has learned it under; undefined: it may be several, or none. */
export function meantTool(name: string, offered: ReadonlySet<string>): string | undefined {
  const known = [name, ownToolName(name), ownToolName(plain(name)), ownValue(ELSEWHERE, plain(name)) ?? ''];
  const exact = known.find((tool) => offered.has(tool));
  if (exact) return exact;
  const means = (tool: string): boolean => wordsOf(tool).join() === wordsOf(name).join();
  const tools = [...offered];
  const own = tools.filter(means);
  // A tool of a server has its name in front.
  const meant = own.length > 0 ? own : tools.filter((tool) => means(tool.split('__').at(-1)!));
  return meant.length === 1 ? meant[0] : undefined;
}

/** For a name that means none of them. */
export function nearestTool(name: string, offered: ReadonlySet<string>): string {
  const words = wordsOf(name);
  const shared = (tool: string): number => wordsOf(tool).filter((word) => words.includes(word)).length;
  const most = Math.max(0, ...[...offered].map(shared));
  return (
    mostAlike(
      plain(name),
      [...offered].filter((tool) => shared(tool) === most),
      1,
    )[0] ?? ''
  );
}
