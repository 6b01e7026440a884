import { nameSet } from './program-words';

/** What manages whole clouds, clusters, repositories or disks. Its first words say what it does. */
const MANAGERS = nameSet(
  'gh glab kubectl oc helm terraform tofu terragrunt pulumi cdk vagrant aws gcloud gsutil az doctl aliyun ossutil s3cmd rclone ' +
    'heroku fly flyctl vercel netlify firebase supabase wrangler diskutil zfs zpool tmutil vssadmin wbadmin wmic',
);
/** Their first words are groups of groups. */
const DEEP = /^(?:gcloud|az)$/;
/** Behind the first word stand names. */
const SHALLOW = /^(?:kubectl|oc|heroku)$/;

const DESTROYS =
  /^(?:\w+[:-])*(?:delete|deletefile|destroy|terminate|erase|purge|uninstall|remove|rm|rmdir|rb|del|drain|wipe|reset|reformat|partition|zero|random|secureErase)(?![a-z])/;
/** The same said by an option. */
const DESTROYS_BY_OPTION = /^(?:--?destroy|(?:-X|--method=)?DELETE)$/;

/** With a file of commands, nobody knows what they do to it. */
export const ASKS_DATABASE = /^(?:mysql|mariadb|psql|sqlite3|redis-cli|mongosh?|sqlcmd|duckdb)$/;
const DROPS_DATA = /\b(?:drop|truncate)\s+\w|\bdelete\s+from\b|\bflush(?:all|db)\b|\bdrop(?:Database)?\(/i;

/** Whether a program's first words decide what it does, so that nobody can judge it without them. */
export const hasCommands = (name: string): boolean =>
  MANAGERS.has(name) || /^(?:git|npm|pnpm|yarn|bun|docker|podman|brew|cargo|gem)$/.test(name);

/** Whether a call destroys what no trash gives back. `start`: where in its words the first stands that is no general option. */
export function destroys(name: string, all: readonly string[], start: number): boolean {
  if (/^drop(?:db|user)$/.test(name)) return true;
  if (ASKS_DATABASE.test(name))
    return all.some((word) => DROPS_DATA.test(word) || /^(?:-f|--file(?:=.*)?)$/.test(word));
  if (/^(?:mongorestore|pg_restore)$/.test(name))
    return all.some((word) => /^(?:--drop|--clean|-[a-zA-Z]*c)$/.test(word));
  const words = all.slice(start);
  if (!MANAGERS.has(name) || words[0] === 'plan') return false;
  const options = words.findIndex((word) => word.startsWith('-'));
  const named = words.slice(0, options < 0 ? words.length : options);
  const deeds = DEEP.test(name) ? named : named.slice(0, SHALLOW.test(name) ? 1 : 2);
  // Programs of Windows don't mind letter case, and "eraseDisk" needs its own.
  return (
    deeds.some((word) => DESTROYS.test(word) || DESTROYS.test(word.toLowerCase())) ||
    words.some((word) => DESTROYS_BY_OPTION.test(word))
  );
}
