import { nameSet } from './program-words';

/** What they are told speaks of things, and does none of them. */
const ONLY_TALKS = nameSet(
  'git echo printf grep egrep fgrep rg ag ack cat head tail less more ls dir tree find fd cd mkdir md touch cp copy mv move ln code vi vim ' +
    'nano open start sed awk sort wc diff chmod chown tar zip unzip gh glab man which where type test [ export set brew apt apt-get pip pip3 ' +
    'eslint prettier tsc pytest jest vitest black ruff mypy curl wget kill pkill ps docker podman',
);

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
    '(?:manage\\.py|django-admin|artisan|console|rails|rake|db|wp|drush|cake|yii|spark|ace|typeorm|sequelize|knex|flask|mix|sqlx|diesel|bin/\\w+) .*' +
      '(?:flush|sqlflush|loaddata|db[:. ]?(?:wipe|seed|drop|reset|setup|prepare|push|fresh|upgrade|downgrade|rollback|create|schema:load|truncate)' +
      '|database[:. ](?:drop|reset|setup|create)|schema[:.](?:update|drop|sync|create)|fixtures:load|ecto\\.(?:drop|reset|rollback|setup))',
    '(?:alembic|aerich) (?:.* )?(?:upgrade|downgrade|stamp)',
    '(?:flyway .*|.* flyway:?)(?:migrate|clean|repair|baseline|undo)|(?:.* )?liquibase.*(?:update|rollback|drop)',
    '(?:goose|dbmate|(?:[\\w-]+-)?migrate|tern|sql-migrate|atlas|migra|skeema) .*(?:up|down|drop|force|redo|apply|push|reset|load)',
    'drizzle-kit (?:push|drop)|supabase db (?:push|reset)|dotnet(?: |-)ef database|update-database',
  ].join('|')})(?: |$|:)`,
  'i',
);

/** Programs that run what is named behind them. */
const RUNNERS =
  /^(?:npx|bunx|pnpx|npm|pnpm|yarn|bun|deno|bundle|poetry|uv|pipenv|composer|php|ruby|node|tsx|ts-node|python[\d.]*|py|make|just|task|exec|run|dlx|x|-m|--)$/;

/** The words from the program on that does the work: of `npx prisma migrate`, "prisma migrate". */
function callOf(name: string, words: readonly string[]): string[] {
  const call = [name, ...words];
  let at = 0;
  while (at < call.length - 1 && (RUNNERS.test(call[at]!) || (at > 0 && call[at]!.startsWith('-')))) at++;
  return [call[at]!.replace(/^.*[\\/]/, ''), ...call.slice(at + 1)];
}

/** Whether a call changes how a database is built, or loads it anew, in the words of the usual frameworks. */
export function changesDatabase(name: string, words: readonly string[]): boolean {
  const call = callOf(name, words);
  const text = call.join(' ');
  // This one only writes the next migration.
  if (ONLY_TALKS.has(call[0]!) || /^flask db migrate/.test(text)) return false;
  if (CHANGES_TABLES.test(text)) return !/ (?:--?help|-h|--dry-run|--sql)(?: |$)/.test(text);
  const at = call.slice(0, 4).findIndex((word) => MIGRATES.test(word) && !isOnlyNamed(word, name));
  // Behind the word of Django stands the name of an app.
  const around = /^(?:manage\.py|django-admin)$/.test(call[0]!) ? [call[at]] : call.slice(Math.max(0, at - 1), at + 2);
  return at >= 0 && !LOOKS.test(around.join(' '));
}

/** Whether a call puts something where others use it. */
const DEPLOYS = new RegExp(
  `^(?:${[
    // Without more it deploys, too.
    'vercel(?: (?:deploy|promote|rollback|redeploy|--.*|\\.\\S*))?$|vercel .*--prod',
    '(?:vc|now)$|surge|gh-pages|ansible-playbook|cap|kamal (?:deploy|setup|redeploy|rollback)|dokku',
    '(?:netlify|firebase|fly|flyctl|wrangler|serverless|sls|cdk|sam|railway|amplify|eb|az|gcloud|heroku|copilot|shopify|eas|expo|supabase) .*' +
      '(?:deploy|publish|push|up|submit|release|promote|rollback)',
    'aws (?:.* )?(?:deploy|update-service|update-function-code|(?:create|update)-stack|create-deployment|create-invalidation)',
    // What goes to another machine or a bucket is seen there.
    '(?:rsync|scp) .* [\\w.@-]{2,}:[^\\\\ ]*$|(?:aws|gsutil|ossutil|coscli|s3cmd|rclone) .* (?:s3|gs|oss|cos|[\\w-]{2,}):\\S*$',
    'clasp (?:push|deploy)|pulumi up|(?:terraform|tofu|terragrunt) (?:.* )?apply|helm (?:.* )?(?:install|upgrade|rollback)',
    'kubectl (?:.* )?(?:apply|replace|patch|scale|set|rollout (?:restart|undo))|argocd app sync|fastlane|skaffold run',
  ].join('|')})(?: |$|:)`,
);
/** "deploy", "deploy:prod", "gh-deploy", `deploy.sh`, whoever runs it. */
const DEPLOY_WORD = /^(?!.*\b(?:test|spec)\b)(?:[\w-]+[:.])*(?:gh-)?deploy(?:[:.-][\w:.-]+)?$|^release(?:\.\w+)?$/i;

export function deploys(name: string, words: readonly string[]): boolean {
  const call = callOf(name, words);
  const text = call.join(' ');
  if (ONLY_TALKS.has(call[0]!)) return /^(?:docker stack deploy|gh workflow run)/.test(text);
  const isTried =
    /^\S+ (?:plan|status|list|logs|diff|dev)(?: |$)| (?:--?help|-[hT]|--version|--dry-run|--check|--syntax-check)(?: |=|$)/.test(
      text,
    );
  return (
    !isTried &&
    (DEPLOYS.test(text) || call.slice(0, 2).some((word) => DEPLOY_WORD.test(word) && !isOnlyNamed(word, name)))
  );
}

/** Whether a word is the file or folder that another program is given: nothing runs it by itself. */
const isOnlyNamed = (word: string, name: string): boolean => word === name && !/\.(?:sh|bat|cmd|ps1)$/.test(word);
