import { isRecord, type JsonRecord, recordOf } from '../../../base/data/shared/objects';
import { isGiven, meantNames, plainName, sameNames, underKnownNames } from '../../../chat/models/shared/known-names';
import type { InputSchema } from './arguments';
import { limitIn } from './time-limit';

/**
 * What tools call the same thing, here and wherever else models have learned their names. Of the names that a tool has, the
 * first in a row is meant.
 */
const SAME = sameNames(
  'file_path source test_file path dir_path directory file filename file_name',
  'dir_path directory path file_path dir folder folder_path',
  'cwd work_dir working_directory workdir',
  'pattern query search regex_pattern search_query old_string',
  'glob file_pattern pattern include include_pattern',
  'head_limit max_results num_results limit max_count',
  'case_insensitive ignore_case -i',
  'line_numbers -n',
  'context -C',
  'context_before -B',
  'context_after -A',
  'old_string search old_text old_str',
  'new_string replace new_text new_str replacement',
  'content text contents file_text',
  'source from src source_path old_path',
  'destination to dest dst target destination_path new_path',
  'left source file1 file_1 file_a path1 path_a a old_file file_path',
  'right destination target file2 file_2 file_b path2 path_b b new_file',
  'select fields columns',
  'timeout_ms timeout',
  'command cmd',
  'skill_name skill name',
  'server_name server name',
  'body message',
  'dataset key',
);

/** The arguments under the names that the tool has for them. What nobody understands keeps its name. */
export function namedArguments({ properties }: InputSchema, args: JsonRecord): JsonRecord {
  const known = Object.keys(recordOf(properties));
  if (!isRecord(args) || Object.keys(args).every((name) => known.includes(name))) return args;
  const named = underKnownNames(args, known, SAME);
  const timeout = Object.entries(args).find(([name]) => plainName(name) === 'timeout' && !known.includes(name));
  if (!timeout || named.timeout_ms !== timeout[1]) return named;
  return { ...named, timeout_ms: limitIn(timeout[1]) ?? timeout[1] };
}

/** Why arguments with these names are refused, or null: nobody knows what a tool would do without them. */
export function unknownArgument({ properties }: InputSchema, named: JsonRecord): string | null {
  const known = Object.keys(recordOf(properties));
  const unknown = Object.keys(recordOf(named)).find((name) => !known.includes(name) && isGiven(named[name]));
  if (unknown === undefined) return null;
  const [meant] = meantNames(unknown, known, SAME);
  if (meant) return `Parameters "${unknown}" and "${meant}" mean the same here but differ: give only "${meant}"`;
  return `Unknown parameter "${unknown}". This tool knows: ${known.join(', ') || 'none'}`;
}
