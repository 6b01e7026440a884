// The phone of `bench/phone.ts`. Prints the name of each step once it is done. Arguments: the desktop's port and its
// pairing code.
import { Phone } from '../../testing/devices/phone';

const BODY = 48 * 1024 * 1024;
const REST_MS = 300;

const [port = '', code = ''] = process.argv.slice(2);
const phone = new Phone('phone', Number(port));

/** Puts another version of a list's first element at its end. */
function addTo(key: string): Promise<void> {
  const list = phone.values.get(key)!.value as object[];
  phone.edit(key, [...list, { ...list[0], id: 'new' }]);
  return phone.sync();
}

const STEPS: Record<string, () => Promise<unknown>> = {
  配对: () => phone.pair(code),
  第一次查看清单: () => phone.ask('GET', '/manifest'),
  第一次同步: () => phone.sync(),
  没有变化的同步: () => phone.sync(),
  手机多了一篇日记: () => addTo('diaries'),
  手机多了一条成长记录: () => addTo('lifeSimEvents'),
  手机多了一张长知识卡片: () => addTo('knowledgeCards'),
  有人发来一大段废话: () => {
    const envelope = { ts: Date.now(), jti: 'x', s: { n: 'AAAA', c: 'A'.repeat(BODY - 100) } };
    return phone.send('PUT', '/key/tasks', envelope);
  },
};
for (const [name, act] of Object.entries(STEPS)) {
  await act();
  console.log(name);
  await new Promise((done) => setTimeout(done, REST_MS));
}
