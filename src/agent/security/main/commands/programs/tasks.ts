import type { Call } from '../calls';
import { hasWord } from './fits';

/** These words of a migration only look at it, or write it for later. */
const LOOKS =
  /(?:^|[:. -])(?:status|list|show|create|generate|new|gen|make|add|init|diff|plan|history|heads|current|info|validate|sql|dry-run|check|help|version|pretend)(?:$|[:. -])/;
/** "migrate", "db:migrate", "ecto.migrate", "migration:run", "migrate:fresh". */
const MIGRATES = /^(?:[\w-]+[:.])*(?:[a-z]+-)?migrat(?:e|ions?)(?:[:.-][\w:-]+)?$/i;
/** Other words with which frameworks change the tables of a database, or what stands in them. */
const CHANGES_TABLES = new RegExp(
  `^(?:${[
    'prisma (?:db (?:push|execute|seed)|migrate (?:dev|deploy|reset|resolve))',
    // A project's own name for it.
    '(?:[\\w-]+:)*db[:-](?:push|reset|drop|seed|wipe|upgrade|rollback)',
    '(?:manage\\.py|django-admin|artisan|console|rails|rake|db|wp|drush|cake|yii|spark|ace|typeorm|sequelize|knex|flask|mix|sqlx|diesel) .*' +
      '(?:flush|sqlflush|loaddata|db[:. ]?(?:wipe|seed|drop|reset|setup|prepare|push|fresh|upgrade|downgrade|rollback|create|schema:load|truncate)' +
      '|database[:. ](?:drop|reset|setup|create)|schema[:.](?:update|drop|sync|create)|fixtures:load|ecto\\.(?:drop|reset|rollback|setup))',
    '(?:alembic|aerich) (?:.* )?(?:upgrade|downgrade|stamp)',
    '(?:flyway .*|.* flyway:?)(?:migrate|clean|repair|baseline|undo)|(?:.* )?liquibase.*(?:update|rollback|drop)',
    '(?:goose|dbmate|(?:[\\w-]+-)?migrate|tern|sql-migrate|atlas|migra|skeema) .*(?:up|down|drop|force|redo|apply|push|reset|load)',
    'drizzle-kit (?:push|drop)|supabase db (?:push|reset)|dotnet(?: |-)ef database|update-database',
  ].join('|')})(?: |$|:)`,
  'i',
);

/** What a project calls its own things says what they do. A program of the system may only be called like that. */
const nameOf = ({ name, isOwn, outer }: Call): string =>
  isOwn || outer !== null || /\.(?:bat|cmd|ps1)$/.test(name) ? name : '';

/** Whether a call changes how a database is built, or loads it anew, in the words of the usual frameworks. */
export function changesTables(call: Call): boolean {
  const text = `${call.name} ${call.deed}`;
  // This one only writes the next migration.
  if (/^flask db migrate/.test(text)) return false;
  if (CHANGES_TABLES.test(text)) return !/ (?:--?help|-h|--dry-run|--sql)(?: |$)/.test(text);
  const words = [nameOf(call).replace(/\.\w+$/, ''), ...call.deed.split(' ', 3)];
  const at = words.findIndex((word) => MIGRATES.test(word));
  // Behind the word of Django stands the name of an app.
  const around = /^(?:manage\.py|django-admin)$/.test(call.name)
    ? [words[at]]
    : words.slice(Math.max(0, at - 1), at + 2);
  return at >= 0 && !LOOKS.test(around.join(' '));
}

/** "deploy", "deploy:prod", "gh-deploy", `deploy.sh`, whoever runs it. */
const DEPLOY_WORD = /^(?!.*\b(?:test|spec)\b)(?:[\w-]+[:.])*(?:gh-)?deploy(?:[:.-][\w:.-]+)?$|^release(?:\.\w+)?$/i;

/** Whether a task of a project puts something where others use it. */
export const deploysByName = (call: Call): boolean =>
  [nameOf(call), ...call.deed.split(' ', 1)].some((word) => DEPLOY_WORD.test(word));

const ASKS = hasWord(/^(?:--?help|-[hT]|--version|--dry-run|--check|--syntax-check)(?:=|$)/);

/** Whether a call is only tried, or asks for help. */
export const isTried = (call: Call): boolean =>
  ASKS(call) || /^(?:plan|status|list|logs|diff|dev)(?: |$)/.test(call.deed);
