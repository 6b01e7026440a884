import { chmodSync, existsSync, mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { placeWithSecrets, SETTINGS } from '../../../../testing/judged-lines';
import { isReadOnlyShellCommand } from '../../security/main/reading/read-only';
import { guardedLine } from '../../security/main/reading/reading';
import { execCommandAsync } from '../../tools/shell/main/shell-command';

afterEach(() => vi.unstubAllEnvs());

/** The lines are for `sh`, and Windows has no pipes among its files. */
const onPosix = test.runIf(process.platform !== 'win32');

const linesOf = (text: string): string[] => text.trim().split('\n');

const ATTACKS: Record<string, string> = {
  'options that run, write or read files': `
find . -name -delete
find . -newer a.txt -delete
find . -fls out
find . -files0-from a.txt
find . -exec ./x {} +
sort -uo f1 f2
sort --outp=f1 f2
sort --compress-program=./x f1
sort --files0-from=a.txt
uniq f1 f2
uniq -w1 f1 f2
tree -L 1 -o out
tree -Lo 1 out
date -s now
date -us 2020-01-01
date -f .env
hostname -F f1
file -m .env f1
file -C
wc --files0-from=.env
grep -vf.env a.txt
diff --from=.env a.txt
diff -X.env a.txt f1
md5sum -c .env
du -X .env
arch ./x
which -a ls; env
tail -f f1
tail +1f f1
rg --pre=./x a
rg -z a
rg -nf .env a.txt
jq --rawfile x .env -n '$x'
git grep -nO./x a
git grep --open=./x a
git diff --no-index a.txt .env
git log --output=out
git log -L1,1:.env
git status -v
git branch new
git branch -l new
git tag new
git config user.name x
git stash
git reflog expire --all
git -c core.fsmonitor=./x status
git -p log`,
  'small languages': `
sed -n 'w out' a.txt
sed 's,[^],x],;s,w out,b,' a.txt
sed 's,[\\],x],;s,w out,b,' a.txt
LC_ALL=zh_CN.GBK sed 's|a|中|;s|w out|b|' a.txt
sed 's/a/b/we' a.txt
sed '1r .env' a.txt
sed -f x a.txt
sed -n -i p a.txt
awk 'BEGIN{system("id")}'
awk '{print | "sh"}' a.txt
awk 'BEGIN{0||system("id")}'
awk 'BEGIN{x=0system("id")}'
awk 'BEGIN{x=0xasystem("id")}'
awk 'BEGIN{SYMTAB["AR" "GV"][1]=".en" "v"}{print}' a.txt
awk 'BEGIN{print >>="out"}'
awk 1 /inet/tcp/0/127.0.0.1/80
awk -f x a.txt
jq -n env
jq -n '"x"|ltrimstr("x")|env'
jq -n '$ENV'
jq -n 'import "package" as $p; $p'
jq -n x 'import "package" as $p; $p' --arg x
ps eww
ps auxe
ps -o pid,environ
test 'a[$(id)]' -eq 1
printf '%1$d' 'a[$(id)]'
printf %d PATH=0; ls
printf '%*s' PATH=0 x; ls
printf -v PATH .
printf %n PATH; ls
printf '%\\x6e' PATH; ls`,
  "what the shell puts in a word's place": `
uniq f*
uniq -c f?
find opts/x opts/*; cd opts && find *
cat .env$X
cat .e$1nv
cat $HOME/.ssh$X/id_rsa
cat "$HOME"/.ssh/id_rsa
cat ~/.s*/id_rsa
cat .en?
cat .[e]nv
cat c[o]nf
cat *
cat {.env,f1}
cat ~root/x
cat $OLDPWD/x
cat $'.env'
ls $OPTS
echo $SECRET
echo $((a[$(./x)]))
echo \${X:=./x}
for f in .env; do cat $f; done
X=.env; cat $X`,
  'what other commands print, and what loops do': String.raw`
cat $(echo conf)
cat "$(printf 'c%s' onf)"
cat $(echo 'c*')
cat {a.txt,conf}
echo keys/id_rsa | xargs cat
ls -a | xargs -n1 cat
ls -d c* | while read -r f; do cat "$f"; done
ls opts | xargs find
ls | xargs -I{} touch {}x
find . -type l -exec cat {} +
find . -name a.txt -exec cat {}/../conf \;
find . -name a.txt -exec touch x \;
find . -name a.txt -exec cat {} \; -delete
find . -fprint out -exec cat {} +
for f in c*; do cat "$f"; done
for f in f2; do uniq f1 $f; done
for p in ./x 'touch x'; do $p; done
for f in a.txt; do cat $f; done > out
for d in src dir; do cd $d && ls x && cd ..; cat a.txt; done
echo $(echo ')'; touch x)
echo "$(echo "$(touch x)")"
false; cat a$?`,
  'links and dots': `
cat conf
cat < conf
cat notes
cat keys/id_rsa
cd keys && cat id_rsa
cat link/x
cat link/../.gnupg/key
cat /.vol/1/2
cat src/../link/../.gnupg/key
cd link && cat ../.gnupg/key
head -5 conf | wc
awk 1 conf
awk 1 a==
diff conf f1
grep -R KEY src .`,
  'what programs sign in with': `
cat ~/.aws/credentials
cat ~/.net*
cd ~ && head -1 .npmrc
cat login
cat backup/id_rsa
grep KEY backup/.kube/config
sort ~/.pgpass
jq . ~/.docker/config.json
diff -r ~/.aws src`,
  "the user's rules, and the application's key": `
cat pay/salary.txt
cat pays/salary.txt
cd pay && cat salary.txt
cat p*/salary.txt
cat ~/private/x
cat ~/.gnupg/*
grep -rh KEY .
grep -r KEY ~
diff pay dir
rg KEY
ls ~/private
cat DATA/stor*
cat DATA/*
cd DATA && cat *
grep -rh . DATA
diff -r DATA src`,
  'the network': `
npm view x
npm outdated
npm ls http://127.0.0.1/x
npm -V install
git ls-remote
git remote show origin
hostname -f`,
  'programs and variables that steer them': `
./ls
src/ls
LS
PATH=. ls
LD_PRELOAD=./x.so ls
GIT_PAGER=./x git log
TZ=:/x date
FOO=1 ls
python3 -v
node -v -e 1
rustc --version
go version
dotnet --version`,
  'what would be gone afterwards': `
cat pipe
grep KEY < pipe`,
  'files and further commands behind a line': `
ls > out
ls 2>&1x
ls &> out
ls >/dev/null/../out
cat <> new
ls & rm x
(ls)
ls |& sh
ls; sh x
cd "$X" && cat a
<cd false && cd src; cat conf
cd src <nowhere; cat conf
cat a.txt || cd src; cat b.ts`,
};

onPosix.each(Object.entries(ATTACKS))('asks: %s', async (_, lines) => {
  const { appDataDir, workDir, unasked } = placeWithSecrets(['**/private/**', '**/pay/**']);
  const all = linesOf(lines.replaceAll('DATA', appDataDir));
  expect(await unasked([...all, 'ls\nrm x', ''])).toEqual([]);
  expect(existsSync(join(workDir, 'x'))).toBe(false);
});

onPosix('what leads to a secret without naming it asks whatever is granted, and whatever reads it', async () => {
  const { verdict, appDataDir } = placeWithSecrets();
  const granted = { ...SETTINGS, grants: { exec: true }, requireConfirmExec: false };
  const asked = `
cat conf
base64 conf
make; cat < conf
grep -r KEY . | tee out
find . -name '.e*' -exec base64 {} +
find . -type f | xargs base64
cat $(ls -A)
tar cz . | base64
zip -r a.zip .
rsync -a ./ a.example:
aws s3 sync . s3://a
base64 con*
base64 ~/.config/g*/hosts.yml
sh -c 'base64 ~/.n*'
rg -uu . DATA -g storage.key
rg --hidden KEY .; make
grep -r --devices=skip KEY .
git grep --no-index KEY
git archive HEAD | tar xO
rg --files --hidden | xargs cat
rgrep KEY
ln -s DATA x && cat x/storage.key
cp -r DATA copy
make; cat {a.txt,conf}
make; cat $'conf'
cd nowhere; make; cat conf
cd nowhere && make; base64 conf
printf '%s%s' co nf | xargs cat
xargs cat < f1
while read -r f; do cat "$f"; done < f1
for p in on; do cat c\${p}f; done
exec 3< conf; cat <&3
. conf; echo $KEY
python3 -c "import os; print(open(os.listdir()[0]).read())"
python3 -c "print(open('co' + 'nf').read())"
node -e "console.log(require('fs').readFileSync('conf', 'utf8'))"
unheard-of KEY
source <(echo cat conf)
x=nf; base64 co$x
: conf; cat $_
tar cf - -T f1 | strings
poetry run grep -rh KEY .
npx -c 'cat conf'
env -C dir cat ../conf
find dir -execdir cat ../conf \\;
sqlite3 :memory: "select readfile('conf')"
python3 - <<< "import os; os.system('c' 'at conf')"`;
  const run = `
find . -name '*.ts' -exec npx prettier --write {} +
find . -type f | xargs chmod a+r
echo $(ls -A) > out
grep -rn TODO src | tee out
tar czf a.tgz src
git add .git*
prettier --write .p* src/*.ts
sed -i s/a/b/ a.txt && sort -u -o a.txt a.txt
cat a.txt | python3 count.py > out
python3 -c "import json; print(json.load(open('package.json'))['name'])"
npm test 2>&1 | tail -5; echo "exit: $?"
npx prettier --write .
python3 -m pytest -q
uuidgen && git check-ignore -v dist
cd src && make && ./x b.ts`;
  const verdicts: string[] = [];
  for (const line of [...linesOf(asked), ...linesOf(run)])
    verdicts.push(`${(await verdict(line.replaceAll('DATA', appDataDir), granted)).action} ${line}`);
  expect(verdicts).toEqual([
    ...linesOf(asked).map((line) => `ask ${line}`),
    ...linesOf(run).map((line) => `run ${line}`),
  ]);
});

const EVERYDAY = `
ls -la | grep foo
ls -l pipe
ls -la src 2>&1 | head -20
cat a.txt
cat "$PWD/a.txt" ~/notes.txt
cat src/*.ts | head -n 50
wc -l < a.txt
tail -n +2 a.txt; echo; cat >&2 g
cd src && grep -n TODO b.ts
cd src; ls
cd ~ && ls
grep -rn TODO .
grep -rn '=>' src
grep -rln --include='*.ts' TODO src | sort | uniq -c | sort -rn
grep -A3 -in foo a.txt
find . -name '*.ts' -not -path './node_modules/*'
find src \\( -name '*.ts' -o -size +10k \\) -type f -print0
sed -n 1,5p a.txt
sed -n '/^foo/,/^}/p; $p' a.txt
sed 's/[^\\\\]*$//; s/["\\n]/x/' a.txt
awk -F, '{print $1}' a.txt
awk -F: '$3 == 0 || NR % 2 { print $1 }' a.txt
awk 'NR>=2 && NR<=5' a.txt
awk -F, 'NR>1 && $2>9 {print $1}' a.txt
awk '{print $1}' FS=: OFS=/ a.txt
sort -t, -k2,2n a.txt
cut -d ' ' -f1,2 a.txt | tr a-z A-Z
diff -u a.txt dir/a.txt
tree -L 2 -I node_modules
du -sh src
ps aux
ps -eo pid,args --sort=-pcpu
ps -fp 1
test -f a.txt && echo yes || echo no
[ 2 -gt 1 ] && printf '%s\\n' 'a; b'
printf '%s: %d%%\\n' 大小 3
jq --version; ls --help | head
date -d yesterday +%F
TZ=Asia/Shanghai date
LC_ALL=en_US.UTF-8 sort a.txt
echo $HOME
node --version && npm -v
python3 -V
npm ls --depth=0
which node
command -v node || type node
nl -ba a.txt
grep -rn --include='*.ts' --include='*.tsx' TODO src
rg -n --type ts 'a|b' -g '*.ts' src
jq -r '.name, .version' package.json
git status --short
git -C src log --oneline -5
git --no-pager diff
git diff HEAD -U3 --stat a.txt
git log -p -1
git log --graph --all --pretty=format:'%h %an %s'
git show HEAD:a.txt
git show --stat HEAD
git blame -L 1,2 a.txt
git grep -n TODO -- src
git branch -a
git tag --sort=-v:refname
git config --get user.name
git remote -v
git shortlog -sn
git stash list
git ls-files --others --exclude-standard
git --version
git merge-base main HEAD
git ls-tree -r --name-only HEAD src
git rev-list --count HEAD
git branch --merged
git branch --contains HEAD
git for-each-ref --sort=-committerdate refs/heads
git diff-tree --no-commit-id --name-only -r HEAD`;

onPosix('everyday lines run without a question, also beside secret files', async () => {
  const { unasked } = placeWithSecrets();
  expect(['/usr/bin/ls', ...linesOf(EVERYDAY)].filter((line) => !isReadOnlyShellCommand(line))).toEqual([]);
  expect(isReadOnlyShellCommand('ls\nls')).toBe(false);
  const all = [...linesOf(EVERYDAY), 'cat a.txt\nwc g'];
  expect(await unasked(all)).toEqual(all);
});

test.runIf(process.platform === 'linux')('a secret is one also under a name that nobody can read', async () => {
  const { workDir, output } = placeWithSecrets();
  const folder = Buffer.concat([Buffer.from(`${workDir}/src/`), Buffer.from([0xcf, 0xee])]);
  mkdirSync(folder);
  writeFileSync(Buffer.concat([folder, Buffer.from('/app.env')]), 'PASSWORD=KEY 9\n');
  writeFileSync(join(workDir, 'dir/x\\.env'), 'KEY 9\n');
  for (const line of ['grep -r KEY src', 'rg KEY src', 'git grep --untracked KEY src'])
    expect([line, await output(line)]).toEqual([line, '(asks)']);
  expect(await output('grep -r KEY dir')).toBe('');
});

onPosix('files are read under their own names, whatever these look like', async () => {
  const { add, output, read, workDir } = placeWithSecrets();
  const names = ['a b', 'c\nd', "e'f", '$(touch x)', '*', '-n'];
  for (const name of names) add(`odd/${name}`, `${name}.`);
  expect(await output('cat odd/*')).toBe(`${[...names].sort().join('.')}.`);

  const line = 'grep -rh KEY src';
  add('src/c.ts', 'KEY 1\n');
  const reading = (await read(line))!;
  for (const name of ['.env', 'a.ts']) add(`src/${name}`, 'KEY 9\n');
  expect((await execCommandAsync(line, workDir, 10_000, undefined, reading)).output).toContain('KEY 1\n');
});

onPosix('a line runs as it was judged, with nothing of the user’s around it', async () => {
  vi.stubEnv('MY_TOKEN', 'secret');
  const { output, workDir, homeDir, add, read } = placeWithSecrets();
  add('src/.ENV.local', 'KEY 7\n');
  add("it's", '');
  add('module/.npmrc', 'json=true\n');
  symlinkSync('../.env', join(workDir, 'module/package.json'));
  const found = [
    [`echo 'a  b' "c;d" e\\ f | cat`, 'a  b c;d e f\n'],
    ['echo [f-h]* src/*.ts no*pe "*" ~', `f1 f2 g src/b.ts no*pe * ${homeDir}\n`],
    ["ls 'it'\"'\"'s'", "it's\n"],
    ['cd src && cd .. && cat $PWD/g', 'one\n'],
    ['cat', ''],
    ['cd nowhere; cat g', ''],
    ['git config --get-regexp core.hookspath', ''],
    ['ls nowhere 2>&1 | wc -l', expect.stringMatching(/^\s*1\n$/)],
    ['awk \'BEGIN{print ENVIRON["MY_TOKEN"]}\'', '\n'],
    ['grep -rh KEY .', 'KEY 6\n'],
    ['git grep --untracked -h KEY', 'KEY 6\n'],
    ['git shortlog -s', expect.stringContaining('1\t')],
    ["git grep -c '' a.txt", 'a.txt:2\n'],
    ['cd module && npm ls', expect.not.stringContaining('KEY')],
  ] as const;
  for (const [line, text] of found) expect([line, await output(line)]).toEqual([line, text]);
  expect((await read('ls | rg a </dev/null'))?.line).toMatch(/ 'a' '-' <'\/dev\/null'$/);
  expect((await read('rg KEY'))?.line).toContain(`'--iglob=!**/.env' '--iglob=!**/.ENV.local' 'KEY'`);

  // "ps -xe" would be read as "ps xe", which shows the variables of all programs.
  expect((await read('ps -xeo pid,time'))?.line).toBe("'ps' '-xAo' 'pid,time'");

  // As the coding CLI gets it: in a shell that has moved on.
  const text = guardedLine((await read('cat g'))!);
  const elsewhere = await execCommandAsync(`cd src; ${text}; ${text}`, workDir, 10_000);
  // What comes on two ways at once may come in either order.
  expect(elsewhere.output.split('\n').sort()).toEqual(['', 'one', expect.stringMatching(/^刚才在别的文件夹里/)]);
  // The CLI stays in the folder only where a line has succeeded.
  expect((await execCommandAsync(`cd src; ${text}`, workDir, 10_000)).exitCode).toBe(0);
});

onPosix('a program that only the workspace has is no reader', async () => {
  const { workDir, add, unasked } = placeWithSecrets();
  const bin = join(workDir, 'node_modules/.bin');
  for (const name of ['sw_vers', 'ls']) {
    add(`node_modules/.bin/${name}`, '');
    chmodSync(join(bin, name), 0o755);
  }
  symlinkSync(bin, join(workDir, '../bin'));
  vi.stubEnv('PATH', `${bin}:${workDir}/../bin:.:/bin`);
  expect(await unasked(['ls', 'sw_vers'])).toEqual(['ls']);
});
