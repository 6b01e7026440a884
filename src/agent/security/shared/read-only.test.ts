import { expect, test } from 'vitest';
import { isReadOnlyShellCommand, judgeReadOnly } from './read-only';

const READS = `
ls -la | grep foo
cat a.txt
wc -l < data.csv
ls 2>&1 | head
cat x >&2
FOO=1 ls
/usr/bin/ls
git status
git -C repo log --oneline
git --no-pager diff
git branch -a
git tag --sort=-v:refname
git config user.name
git config --get user.name
git remote -v
npm ls
npm -v
node --version
python3 -V
find . -name '*.txt'
sed -n 1,5p f
awk -F, {print} f
hostname
date
echo 'a; b'
cd src && ls
sed -n '/^function/,/^}/p; $p' f
sed -E 's/[a-z]+ /\\1|/g;s#a#b#' f
awk -F: '$3 == 0 || NR % 2 { print $1 }' f
sort -t, -k2,2n f | uniq -c | sort -rn
find src \\( -name '*.ts' -o -size +10k \\) -type f -print0
git log -5 --pretty=format:%h -- src
git diff HEAD~1 -U3 --stat src/a.ts
git show HEAD:src/a.ts
git grep -n TODO -- src
git stash show -p
git cat-file -p HEAD:src/a.ts
rg -n --type ts 'a|b' -g '*.ts' src
date -d yesterday +%F
tree -L 2 -I node_modules`;

const DOES_MORE = `
ls > out.txt
ls >> log
ls 2>/dev/null
echo $(rm x)
echo \`rm x\`
cat <<EOF
ls & rm x
ls &> out
ls >&2x
ls 2>&1x
git push
git branch new
git config user.name x
git config --edit
git remote add o u
git log --output=f
git --version
npm install
npm
npx foo
node script
node
find . -delete
find . -exec rm {} +
sed -i s/a/b/ f
awk 'BEGIN{system(cmd)}'
sort -o out f
sort -ro out f
hostname newname
date -s 2020-01-01
top
less f
dir
find . -name 'a; echo x' -delete
ls 'a; rm x
find . "-delete"
find . -dele\\te
find . $ARGS
find *
awk '{ print | "sh" }' f
awk '{ "id" | getline x }'
sed '1e id' f
sed 's/a/b/w out' f
sed -n 'w out' f
sed '1r .env' f
sed -f script f
uniq in out
sort --compress-prog=./x f
rg --pre ./x foo
rg --hidden KEY
rg KEY -g '.e*'
./ls
bin/ls
PATH=. ls
LD_PRELOAD=./x.so ls
GIT_EXTERNAL_DIFF=./x git diff
HOME=. git status
git -c core.fsmonitor=./x status
git --git-dir=x status
git diff --ext-diff
git config edit
git reflog expire --all
git ls-remote 'ext::sh -c id'
git show HEAD:.env
git grep -O TODO
git stash
git stash drop
git cat-file -p 83baae6
git log "--out"put=f
printf -v PATH . && ls
test -v 'a[$'"(id)]"
arch ./x
date 01010000
file -C -m x
tree -o out
cat <> new
(ls)
ls; X=1
cd "$X" && cat a`;

const linesOf = (text: string): string[] => text.trim().split('\n');

test('what only reads runs without a question, whatever else could write does not', () => {
  expect(linesOf(READS).filter((line) => !isReadOnlyShellCommand(line))).toEqual([]);
  expect([...linesOf(DOES_MORE), '', 'ls\nrm x', undefined].filter((line) => isReadOnlyShellCommand(line))).toEqual([]);
});

test.each([
  ['grep TODO src/a.ts', []],
  ['grep -rn KEY', ['.']],
  ['grep -r -A 3 KEY src lib/*/a', ['src', 'lib/']],
  ['grep --recursive -e KEY ~/x', ['~/x']],
  ['cd a && cd b && grep -R KEY .', ['a/b/.']],
  ['cd a; grep -d recurse KEY b', ['b', 'a/b']],
  ['diff -ru a b', ['a', 'b']],
  ['grep -r --include KEY a', undefined],
  ['grep -r KEY $HOME', undefined],
])('%s prints what lies below %j', (line, searches) => expect(judgeReadOnly(line)?.searches).toEqual(searches));

test('cmd has a list of its own', () => {
  const reads = ['dir /s C:\\x', 'type a.txt | findstr /i /c:"a b"', 'cd src & dir', 'git.exe status', 'date /t'];
  const more = [
    'del a',
    'type *',
    'type .env',
    "echo 'a' & del 'b'",
    'echo "a\\" & del x & "b"',
    'echo %PATH%',
    'ls',
    'date',
  ];
  const unclear = ['di^r', 'echo !x!', 'findstr /s KEY *.ts', 'git log --output=x', 'dir > x', 'sort /o x'];
  expect(reads.filter((line) => !isReadOnlyShellCommand(line, 'win32'))).toEqual([]);
  expect([...more, ...unclear].filter((line) => isReadOnlyShellCommand(line, 'win32'))).toEqual([]);
});
