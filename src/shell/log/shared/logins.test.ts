import { expect, test } from 'vitest';
import { hideLogins } from './logins';

/** Every "hunter2" with what touches it is a secret. */
const LOGINS = `
DB_PASSWORD=hunter2secret npm start
{"command":"DB_PASSWORD=hunter2secret npm start"}
{"command":"export PGPASSWORD='hunter2 x' && psql"}
{\\"env\\":{\\"API_TOKEN\\":\\"hunter2\\\\\\"x\\"}}
{"args":"{\\"password\\":\\"hunter2
error: token=hunter2
[ERR] login: {user: 'me', pass: 'hunter2'}
MYSQL_PWD=hunter2 mysqldump x
$env:NPM_TOKEN = "hunter2"
'password' => 'hunter2',
spring.datasource.password=hunter2
Server=a;User Id=sa;Password=hunter2;Encrypt=true
jdbc:mysql://h/db?user=me&password=hunter2
--password hunter2
--password='hunter2 x'
npx tool --api-key hunter2 --port 80
curl -u me:hunter2 https://x.cn
curl -ume:hunter2 https://x.cn
curl -H "Authorization: token hunter2" x
curl -H 'Authorization: Basic hunter2=' x
Authorization: Digest username="me", response="hunter2"
X-Api-Key: hunter2
Set-Cookie: sid=hunter2; Path=/
https://deploy:hunter2@git.x.cn/a.git
{"url":"https://deploy:hunter2…
postgres://me:hunter2/x@db/app
redis://:hunter2@h:6379
https://hunter2hunter2hunter2@github.com/a/b
DATABASE=me:hunter2@db:3306/app
https://x.cn/hook?key=hunter2&b=1
https://x.cn/cb#access_token=hunter2
https://s3.x/a?X-Amz-Signature=hunter2
mysql -uroot -phunter2 app
sshpass -p hunter2 ssh me@h
redis-cli -h x -a hunter2 ping
docker login -u me -p hunter2 r.x.cn
unzip -P hunter2 a.zip
echo hunter2 | sudo -S apt update
echo "me:hunter2" | chpasswd
openssl enc -pass pass:hunter2
openssl enc -aes-256-cbc -k hunter2 -in a
ssh-keygen -p -P hunter2 -N hunter2 -f id
plink -pw hunter2 me@h
sudo -S ls <<< hunter2
https://api.telegram.org/bot123456789:AAhunter2hunter2hunter2/getMe
https://hooks.slack.com/services/T000/B000/hunter2hunter2
machine h login me password hunter2
npm config set //r.x/:_authToken hunter2hunter2
aws configure set aws_secret_access_key hunter2/abc
CREATE USER me IDENTIFIED BY 'hunter2'
ALTER ROLE me PASSWORD 'hunter2'
- name: DB_PASSWORD\\n  value: hunter2
{"name":"DB_PASSWORD","value":"hunter2"}
<password>hunter2</password>
<add key="ApiToken" value="hunter2" />
密码：hunter2
我的密码是hunter2，帮我登录
数据库口令 hunter2
the password is hunter2
kubectl create secret generic x --from-literal=password=hunter2
git remote set-url origin https://me:hunter2@x.cn/r
username=me&password=hunter2&b=1
password=hunter2,abc rest
password: hunter2\\$x
set "DB_PASS=a hunter2" & node x
ENV SECRET_KEY_BASE hunter2
curl --user "me:a hunter2" x
curl x --oauth2-bearer hunter2
curl -b "sid=hunter2" x
spawn ["mysql","--password","hunter2"]
ENCRYPTION_KEY=hunter2ab
帮我接入，token 是 hunter2
`;

test.each(LOGINS.trim().split('\n'))('%s', (line) => {
  const text = line.replaceAll('\\n', '\n');
  expect(hideLogins(text)).not.toMatch(/hunter2|secret npm|2secret| x'|,abc|\$x/);
});

const PLAIN = `
the token is gone, auth failed
maxTokens: 4096, tokens=12, tokenUsage: 5
PWD=/home/me OLDPWD=/tmp make
pass: 12, fail: 0
author: me, oauth: true
{"apiKey":null,"token":"","secret":false,"auth":{"type":"none"}}
SyntaxError: Unexpected token '<', "<!DOCTYPE "... is not valid JSON
GET https://x.cn:8080/a@b?keyword=red&page=2
git clone git@github.com:me/r.git
ssh me@host -p 22
docker run -p 8080:80 x
primary_key=id, cacheKey: tasks, token 是什么
mkdir -p src/a && cp -a b c
openssl req -x509 -newkey rsa:2048 -keyout k.pem -out c.pem -days 365
ssh-keygen -t ed25519 -f id && cat <<< hello
忘记密码怎么办，密码错误
[2026-01-01 10:00:00] [info] [Agent] 工具开始: bash {"command":"ls -la"}
at Object.<anonymous> (file:///w/a.ts:12:3)
mail: me@x.cn, to:you@x.cn
`;

test.each(PLAIN.trim().split('\n'))('stays: %s', (line) => expect(hideLogins(line)).toBe(line));

test('a long log is masked within the time of a test', () => {
  const line = `[2026-01-01] [info] {"command":"grep -rn token= src | head","password":"x","a":"${'a_b-'.repeat(50)}"}\n`;
  expect(hideLogins(line.repeat(4000))).not.toContain('"password":"x"');
});
