import type { Call } from '../calls';
import { hasWord } from './fits';
import { isRedGitCall } from './git';
import { type Fits, type Rows, row } from './row';
import { behind, onAction, somewhereBehind } from './runs';
import { sendsBody } from './sending';
import { changesTables } from './tasks';
import { all, behindOption, certain, coreFiles, last, lastOfSeveral, type Writes } from './written';

const DESTROYS =
  /^(?:\w+[:-])*(?:delete|deletefile|destroy|terminate|erase|purge|uninstall|remove|rm|rmdir|rb|del|drain|wipe|reset|reformat|partition|zero|random|secureErase)(?![a-z])/;
/** The same said by an option. */
const DESTROYS_BY_OPTION = hasWord(/^(?:--?destroy|(?:-X|--method=)?DELETE)$/);

/** Whether a call destroys what no trash gives back. `depth`: how many words say what it does. */
const destroys =
  (depth: number): Fits =>
  (call: Call) => {
    const deeds = call.deed.split(' -', 1)[0]!.split(' ').slice(0, depth);
    if (deeds[0] === 'plan') return false;
    // Programs of Windows don't mind letter case, and "eraseDisk" needs its own.
    return deeds.some((word) => DESTROYS.test(word) || DESTROYS.test(word.toLowerCase())) || DESTROYS_BY_OPTION(call);
  };
const DEEP = 20;

const DEPLOYS = /(?:deploy|publish|push|up|submit|release|promote|rollback)(?: |$|:)/;
/** What goes to another machine or a bucket is seen there. */
const TO_BUCKET = /(?:^| )(?:s3|gs|oss|cos|[\w-]{2,}):\S*$/;
const TO_HOST = / [\w.@-]{2,}:[^\\ ]*$/;

const newFolders: Writes = (given) => {
  const [action = '', next = ''] = given.map(({ text }) => text);
  // The first one behind "clone" is where it comes from.
  const from =
    action === 'clone' ? 2 : action === 'init' || (action === 'worktree' && next === 'add') ? 1 : given.length;
  return given.slice(from).map((word) => ({ ...certain(word), isGuess: true }));
};

/** Calls of git that show nothing of what stands in files. */
const GIT_WORKS = new RegExp(
  `^(?:${[
    'merge|pull|fetch|init|branch|switch|cherry-pick|revert|rm|submodule|push|rebase|clean|am|apply|bisect|gc|lfs|tag|ls-remote|check-ignore',
    '(?:add|commit|checkout|reset|restore|stash(?! (?:show|list)))(?!.* -(?:-patch|-verbose|[a-z]*[pv]))',
    'remote (?:add|remove|rm|rename|set-url|prune|update)|worktree (?:add|remove|move|lock|unlock|prune)',
    'config (?!.*-(?:-get|-list|l\\b|-show))(?:--\\w+ )*\\S+ \\S+',
  ].join('|')})(?= |$)`,
);

/** Versions of files, other computers, clouds, and the system itself. */
export const NETWORK_ROWS: Rows = [
  row('git', {
    // A message may come out of a file.
    opens: ({ deed }) => {
      if (/^(?:clone|mv) |^(?:commit|tag|merge) (?:.* )?(?:-\w*F|--file)/.test(deed)) return 'given';
      return GIT_WORKS.test(deed) ? 'names' : 'around';
    },
    hasCommands: true,
    runs: onAction([/^submodule$/, onAction([/^foreach$/, behind()])], [/^bisect$/, onAction([/^run$/, behind()])]),
    writes: newFolders,
    fillsFolder: /^(?:clone|init|pull)(?: |$)/,
    red: isRedGitCall,
    login: /^credential(?:-\S+)? (?:fill|get)/,
    fetches:
      /^(?:clone|fetch|pull|push|ls-remote|remote (?:add|set-url|update|show)|submodule (?:add|update)|lfs (?:pull|push|fetch))(?= |$)/,
  }),

  row('curl', {
    ...{ opens: 'given', brings: true, visits: true, sends: sendsBody, writes: coreFiles },
    fillsFolder: hasWord(/^-[a-zA-Z]{0,9}O/),
  }),
  row('wget', {
    ...{ opens: 'given', brings: true, visits: true, sends: sendsBody },
    writes: all(coreFiles, behindOption(/^-P$/)),
    fillsFolder: true,
  }),
  row('aria2c iwr invoke-webrequest irm invoke-restmethod', { opens: 'given', brings: true, visits: true }),
  row('http https xh', { opens: 'given', brings: true, visits: true, sends: sendsBody }),
  row('scp', {
    ...{ opens: 'given', passesOn: true, keeps: true, visits: true, writes: lastOfSeveral },
    deploys: TO_HOST,
  }),
  row('rsync', {
    ...{ opens: 'given', passesOn: true, writes: all(coreFiles, last), deploys: TO_HOST },
    // The target loses what the source doesn't have, or the other way round.
    red: hasWord(/^--(?:delete|remove-source-files)/),
    visits: hasWord(/^[\w.@-]+:/),
  }),
  row('sftp', { ...{ opens: 'given', passesOn: true, visits: true }, sends: ({ input }) => input !== null }),
  row('nc ncat netcat socat telnet ftp lftp', {
    opens: 'given',
    brings: true,
    visits: true,
    sends: ({ input }) => input !== null,
  }),
  row('yt-dlp', { opens: 'given', visits: true }),
  row('mosh ping ping6 traceroute tracert mtr nslookup dig host whois youtube-dl lynx w3m links test-netconnection', {
    opens: 'along',
    visits: true,
  }),
  row('sendmail mail mailx mutt msmtp', { opens: 'given', red: true, fetches: true }),
  row('at batch', { opens: 'given', red: true }),
  row('crontab', { opens: 'given', red: (call) => !hasWord(/^-l$/)(call) }),

  // What manages whole clouds, clusters, repositories or disks.
  row('gh glab', {
    ...{ opens: 'given', hasCommands: true, fetches: true },
    red: [destroys(2), /^(?:release(?! (?:list|ls|view|download)(?: |$))|gist create|[pm]r merge|workflow run)(?: |$)/],
    login: /^auth (?:token|status .*(?:-t|--show-token)\b)/,
  }),
  row('kubectl oc', {
    ...{ opens: 'given', hasCommands: true, isElsewhere: true, fetches: true },
    runs: onAction([/^exec$/, behind(/^-[ncf]$|^--(?:namespace|container|filename)$/, 1)]),
    red: destroys(1),
    deploys: /^(?:apply|replace|patch|scale|set|rollout (?:restart|undo))(?: |$)/,
    login: /^config view .*--raw|^get (?:.* )?secrets?\b.* (?:-o|--output)|^get (?:-o|--output).* secrets?\b/,
  }),
  row('helm', {
    opens: 'along',
    hasCommands: true,
    fetches: true,
    red: destroys(2),
    deploys: /^(?:install|upgrade|rollback)(?: |$)/,
  }),
  row('terraform tofu terragrunt', {
    ...{ opens: 'along', hasCommands: true, red: destroys(2), deploys: /^apply(?: |$)/ },
    login: /^output .*-(?:json|raw)/,
    fetches: /^(?:init|plan|apply)(?= |$)/,
  }),
  row('pulumi', { opens: 'around', hasCommands: true, red: destroys(2), deploys: /^up(?: |$)/ }),
  row('cdk', { opens: 'around', hasCommands: true, red: destroys(2), deploys: DEPLOYS }),
  row('vagrant', { opens: 'along', hasCommands: true, red: destroys(2) }),
  row('aws', {
    ...{ opens: 'given', passesOn: true, hasCommands: true, fetches: true, red: destroys(2) },
    deploys: [
      TO_BUCKET,
      /(?:^| )(?:deploy|update-service|update-function-code|(?:create|update)-stack|create-deployment|create-invalidation)(?: |$)/,
    ],
    login:
      /^(?:configure (?:get|export-credentials)|sts get-session-token|ecr get-login-password|secretsmanager get-secret-value|ssm get-parameters? .*--with-decryption)/,
  }),
  row('gcloud', {
    ...{ opens: 'along', hasCommands: true, fetches: true, red: destroys(DEEP), deploys: DEPLOYS },
    login: /^auth .*print-|^secrets versions access/,
  }),
  row('az', {
    ...{ opens: 'along', hasCommands: true, fetches: true, red: destroys(DEEP), deploys: DEPLOYS },
    login: /^(?:account get-access-token|keyvault secret show)/,
  }),
  row('gsutil ossutil s3cmd rclone coscli mc', {
    ...{ opens: 'given', passesOn: true, hasCommands: true, fetches: true, red: destroys(2), deploys: TO_BUCKET },
  }),
  row('heroku railway', {
    ...{ opens: 'along', hasCommands: true, fetches: true, red: destroys(1), deploys: DEPLOYS },
    runs: onAction([/^run$/, somewhereBehind()]),
    login: /^(?:auth:token|config)/,
  }),
  row('vercel', {
    ...{ opens: 'along', hasCommands: true, fetches: true, red: destroys(2) },
    // Without more it deploys, too.
    deploys: [/^$|^(?:deploy|promote|rollback|redeploy|\.\S*)(?: |$)/, hasWord(/^--prod/)],
    login: /^env pull/,
  }),
  row('fly flyctl', {
    ...{ opens: 'along', hasCommands: true, fetches: true, red: destroys(2), deploys: DEPLOYS },
    login: /^auth token/,
  }),
  row('doctl aliyun', { opens: 'along', hasCommands: true, fetches: true, red: destroys(2) }),
  row('netlify firebase supabase wrangler', {
    ...{ opens: 'along', hasCommands: true, fetches: true, red: [destroys(2), changesTables], deploys: DEPLOYS },
  }),
  row('netlify-cli serverless sls sam amplify eb copilot shopify eas expo', {
    opens: 'along',
    deploys: DEPLOYS,
  }),
  row('vc now surge gh-pages ansible-playbook cap dokku fastlane', { opens: 'along', deploys: true }),
  row('skaffold', { opens: 'along', deploys: /^run(?: |$)/ }),
  row('kamal', { opens: 'along', deploys: /^(?:deploy|setup|redeploy|rollback)(?: |$)/ }),
  row('clasp', { opens: 'along', deploys: /^(?:push|deploy)(?: |$)/ }),
  row('argocd', { opens: 'along', deploys: /^app sync/ }),
  row('ansible', { opens: 'along' }),
  row('ansible-vault', { opens: 'given', login: /^(?:view|decrypt)/ }),

  // Logins.
  row('security', { opens: 'names', login: /(?:^| )(?:find-(?:generic|internet)-password|dump-keychain|export)/ }),
  row('secret-tool', { opens: 'names', login: /^(?:lookup|search)/ }),
  row('pass', { opens: 'names', login: /^(?:show )?[\w/.@-]+$/ }),
  row(
    'bw lpass keyring docker-credential-desktop docker-credential-osxkeychain docker-credential-wincred docker-credential-pass',
    { opens: 'names', login: /^(?:get|list|show)(?: |$)/ },
  ),
  row('vault', { opens: 'given', login: /^(?:print token|read|kv get)/ }),
  row('gpg', { opens: 'given', login: hasWord(/^--export-secret-/) }),
  row('netsh', { opens: 'names', login: /^wlan .*key=clear/ }),
  row('sops', { opens: 'given', login: hasWord(/^(?:-d|--decrypt|decrypt)$/) }),

  // The system itself.
  row('shutdown reboot', { opens: 'names', refused: true }),
  row('halt poweroff telinit', { opens: 'names', red: true }),
  row('init', { opens: 'names', red: /^\d/ }),
  row('net', { opens: 'names', refused: /^use(?: |$)/i }),
  row('diskutil zfs zpool tmutil vssadmin wbadmin wmic', { opens: 'names', hasCommands: true, red: destroys(2) }),
  row('systemctl service launchctl sc', {
    opens: 'along',
    red: /(?:^| )(?:start|stop|restart|enable|disable|mask|load|unload|remove|bootout|bootstrap|delete|config)(?![\w-])/i,
  }),
  row('networksetup', { opens: 'names', red: hasWord(/^-set/) }),
  row('defaults', { opens: 'names', red: /^(?:write|delete)/ }),
  row('pmset', { opens: 'names', red: (call) => call.words.length > 0 && !hasWord(/^-g/)(call) }),
  row('sysctl', { opens: 'names', red: hasWord(/^-w/) }),
  row('schtasks', { opens: 'names', red: hasWord(/^\/(?:create|delete|change)/i) }),
  row(
    'kill pkill killall pgrep top htop lsof netstat ss ifconfig ip journalctl open explorer xdg-open pbcopy ssh-agent man',
    { opens: 'along' },
  ),
];
