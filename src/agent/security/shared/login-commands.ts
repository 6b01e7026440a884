/*
 * Tells whether a command line would print a login, or runs a script that names a file with
 * secrets. The line is taken apart into the programs it starts, and one match among them is
 * enough. Each is held against the known calls first; a shell then has its inner commands put
 * through the same check, and a program with a script of its own is judged by the names in the
 * whole line.
 */
import { hasOwnScript } from './red-lines';
import { secretIn } from './secret-files';
import { type Environment, parseSettledLine } from './settled-line';
import { holdsCommands, isShell } from './shell-line';
import { startedPrograms } from './started-programs';

/** Calls with which programs print what they sign in with. */
const PRINTS_LOGIN = new RegExp(
  `^(?:${[
    'git credential(?:-\\S+)? (?:fill|get)',
    '(?:gh|glab) auth (?:token|status .*(?:-t|--show-token)\\b)',
    'gcloud auth .*print-',
    'az account get-access-token',
    'aws (?:configure (?:get|export-credentials)|sts get-session-token|ecr get-login-password)',
    'kubectl config view .*--raw',
    'docker-credential-\\S+ (?:get|list)',
    'security (?:-\\S+ )*(?:find-(?:generic|internet)-password|dump-keychain|export)',
    'secret-tool (?:lookup|search)',
    'pass (?:show )?[\\w/.@-]+$',
    'op (?:read|item get)',
    '(?:bw (?:get|list)|lpass show|keyring get)',
    'vault (?:print token|read|kv get)',
    '(?:heroku auth:token|fly(?:ctl)? auth token)',
    'gpg .*--export-secret-',
    'netsh wlan .*key=clear',
    'kubectl (?:.* )?get (?:.* )?secrets?\\b.* (?:-o|--output)|kubectl (?:.* )?get (?:-o|--output).* secrets?\\b',
    '(?:heroku config|vercel env pull|doppler secrets|infisical (?:secrets|export)|sops (?:.* )?(?:-d|--decrypt|decrypt)|ansible-vault (?:view|decrypt))',
    '(?:docker|podman)(?: |-)compose (?:.* )?config|(?:.* )?rails credentials:(?:show|edit)|terraform output .*-(?:json|raw)',
    'gcloud secrets versions access|aws (?:secretsmanager get-secret-value|ssm get-parameters? .*--with-decryption)|az keyvault secret show',
  ].join('|')})`,
);

/** Whether a line prints a login, or has a script of its own that names a file with secrets. */
export function showsLogin(line: string, platform: string, env: Environment): boolean {
  const started = parseSettledLine(line, platform, env).commands.flatMap(startedPrograms);
  return started.some((program) => {
    const texts = program.words.map(({ text }) => text);
    // Matched from the start of name and words joined by spaces: "gh auth token" is found, "echo
    // gh auth token" is not.
    if (PRINTS_LOGIN.test([program.name, ...texts].join(' '))) return true;
    // For a shell the inner texts decide alone; the check of scripts below is not reached.
    if (isShell(program.name)) return texts.some((text) => holdsCommands(text) && showsLogin(text, platform, env));
    // Cutting at quotes and brackets frees names inside a script: "open('.env')" gives "open" and
    // ".env".
    return hasOwnScript(program) && line.split(/[\s'"`()[\]{},;:=+<>|&]+/).some(namesSecret);
  });
}

function namesSecret(word: string): boolean {
  const secret = secretIn(word);
  return secret !== null && secret.secrecy !== 'maybe';
}
