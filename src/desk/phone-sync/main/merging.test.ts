/*
 * Runs a desktop and its phones against each other and compares what both hold at the end. Each
 * test starts with a new desktop and one paired phone; values are set through `store` on one side
 * and `edit` on the other, and `sync` or `pull` carries them over. The cases turn on what both
 * sides last had in common: it decides whether something absent is new or was deleted, and whether
 * an empty value is a mere default or a wish.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { Desktop } from '../../../../testing/devices/desktop';
import type { Phone } from '../../../../testing/devices/phone';

let desktop: Desktop;
let phone: Phone;

beforeEach(async () => {
  desktop = new Desktop();
  await desktop.start();
  // This phone's clock runs a minute ahead, so comparing bare times would favour its values over
  // those just written on the desktop.
  phone = await desktop.paired('小米', () => Date.now() + 60_000);
});
afterEach(() => desktop.remove());

/**
 * The desktop's value comes first, then the phone's.
 */
const both = (key: string) => [desktop.store.readWhole(key), phone.values.get(key)?.value];

const model = { baseUrl: 'https://a', apiKey: 'sk-a', model: 'm' };
const noModel = { baseUrl: '', apiKey: '', model: '' };

test.each<[key: string, filled: unknown, defaults: unknown]>([
  ['aiConfig', model, { ...noModel, persona: 'default', permissions: ['weather'] }],
  ['aiConfig', { ...model, apiKey: '' }, noModel],
  ['visionConfig', model, { baseUrl: 'https://api.example', apiKey: '', model: 'default' }],
  ['searchConfig', { provider: 'tavily', apiKey: 'tvly' }, { provider: 'bocha', apiKey: '' }],
  ['qweatherApiKey', 'key', ''],
  ['userProfile', '咖啡师', ''],
  ['searchHistory', ['咖啡'], []],
  ['userData', { city: '杭州', mbti: 'INFP' }, { city: '', mbti: null }],
  ['userData', { city: '杭州', avatar: 'a' }, { city: '', avatar: 'a' }],
  ['bodyStats', { heightCm: 165, records: [{ id: 'a', date: '2026-03-05' }] }, { heightCm: null, records: [] }],
])(
  'where phone and desktop meet for the first time, empty defaults replace nothing: %s',
  async (key, filled, empty) => {
    desktop.store.write(key, filled);
    phone.edit(key, empty);
    await phone.sync();
    await phone.sync();
    expect(both(key)).toEqual([filled, filled]);
    // From then on empty is what the user wants.
    phone.edit(key, empty);
    await phone.sync();
    expect(both(key)).toEqual([empty, empty]);
    await desktop.restart();
    phone.port = desktop.port;

    // This device has nothing in common with the desktop yet, so the rule of the first meeting
    // holds again: its filled value replaces the one that was emptied above.
    const other = await desktop.paired('平板');
    other.edit(key, filled);
    await other.sync();
    expect(desktop.store.readWhole(key)).toEqual(filled);
  },
);

test('early messages that both devices have given an id since stand there once', async () => {
  const early = [1, 2, 3].map((ts) => ({ role: 'user', content: '早', ts }));
  const identified = (name: string) => early.map((message) => ({ ...message, id: `${name} ${message.ts}` }));
  desktop.store.write('aiChatHistory', early as never);
  await phone.sync();
  // The desktop keeps 1 and 2, the phone 2 and 3 and a new 4, each with ids of its own. So 1 was
  // deleted on the phone and 3 on the desktop; 2 must be recognised as one message despite its two
  // ids, and stays under the desktop's.
  const [first, second] = identified('电脑');
  desktop.store.write('aiChatHistory', [first, second] as never);
  phone.edit('aiChatHistory', [...identified('手机').slice(1), { id: 'new', role: 'user', content: '新', ts: 4 }]);
  await phone.sync();
  await phone.sync();
  const ids = both('aiChatHistory').map((list) => (list as { id: string }[]).map(({ id }) => id).sort());
  expect(ids).toEqual([
    ['new', second!.id],
    ['new', second!.id],
  ]);
});

test('what this computer changes between push and pull stays, also with a phone whose clock is ahead', async () => {
  phone.hashesBases = true;
  phone.edit('budgets', { food: 1 });
  desktop.store.write('budgets', { rent: 2 });
  const now = { food: 3, rent: 2 };
  let requests = 0;
  // Serves as a hook into the phone's requests: undefined lets each of them pass, and the third
  // marks the moment between push and pull at which the desktop saves.
  phone.cut = () => {
    if (++requests === 3) desktop.store.write('budgets', now);
    return undefined;
  };
  await phone.sync();
  await phone.sync();
  // The phone takes `food: 3` although its own push bears a time ahead of the desktop's clock,
  // because `give` dates the value after that push.
  expect(both('budgets')).toEqual([now, now]);
});

test('the log tells what became of each push, and nothing that was written', async () => {
  const task = (id: string, text: string, updatedAt: number) => ({ id, text, updatedAt });
  // Sent by hand and without a base, so that each push has exactly the value and the time that its
  // log line is about.
  const push = (key: string, value: unknown, mtime = phone.clock()) =>
    phone.ask('PUT', `/key/${key}`, { value, base: null, mtime });
  desktop.store.write('tasks', [task('a', '电脑上的秘密', 9), task('b', '不变', 1)] as never);
  // What was logged up to here is dropped, since the whole log is compared below.
  desktop.logged.length = 0;
  // Of `a` the desktop's version stays, 9 being later than 5, so it is named as refused. `b` is
  // equal on both sides and `c` is new, so neither is named.
  await push('tasks', [task('a', '手机上的秘密', 5), task('b', '不变', 1), task('c', '新的秘密', 1)]);
  await push('userName', '小满');
  await push('userName', '小满');
  // Of single values and of fields, too, the later change stays.
  desktop.store.write('userName', '林夏');
  await push('userName', '早先的秘密', 1);
  desktop.store.write('budgets', { '2026-01': 2000 });
  // The desktop's 2000 for the first month stays, being later than time 1, while the second month
  // is added. So the value is merged and the key still counts as refused.
  await push('budgets', { '2026-01': 1000, '2026-02': 500 }, 1);
  expect(desktop.logged).toEqual([
    '[sync] 小米 的手机 推送 tasks：两边已合并，没有采用手机上改过的 a',
    '[sync] 小米 的手机 推送 userName：采用手机上的',
    '[sync] 小米 的手机 推送 userName：没有变化',
    '[sync] 小米 的手机 推送 userName：电脑上的不变，没有采用手机上改过的 userName',
    '[sync] 小米 的手机 推送 budgets：两边已合并，没有采用手机上改过的 budgets',
  ]);
});

test.each([
  { what: 'changes', after: [{ id: 'a', text: '给花浇水', updatedAt: 3 }] },
  { what: 'deletes', after: [] },
])('a second phone $what a record whose time was raised for the first one', async ({ after }) => {
  const other = await desktop.paired('平板');
  const early = [{ id: 'a', text: '浇花', updatedAt: 2 }];
  phone.edit('tasks', [{ id: 'a', text: '旧', updatedAt: 9 }]);
  await phone.sync();
  // As a restored backup does.
  desktop.store.replaceAll(new Map([['tasks', early]]));
  await other.sync();
  await phone.sync();
  // The phone had the old text with time 9, so the restored one is raised from 2 to 9 + 1 = 10 to
  // win there. The other phone still holds it with 2.
  expect(desktop.store.read('tasks')).toMatchObject([{ text: '浇花', updatedAt: 10 }]);
  await desktop.restart();
  for (const device of [phone, other]) device.port = desktop.port;
  // By time alone, a change at 3 would lose to the raised 10. The desktop must still know, even
  // after the restart, that 10 stands for the 2 this phone had seen.
  other.edit('tasks', after);
  await other.sync();
  await phone.sync();
  const texts = (list: unknown) => (list as { text: string }[]).map(({ text }) => text);
  expect(both('tasks').map(texts)).toEqual([texts(after), texts(after)]);
});

test('what was removed here as a whole stays out, but for what the phone has changed', async () => {
  const [kept, changed] = [
    { id: 'a', text: '交房租', updatedAt: 1 },
    { id: 'b', text: '浇花', updatedAt: 1 },
  ];
  const persona = { instructions: '叫我老板', history: [] };
  desktop.store.write('tasks', [kept, changed] as never);
  desktop.store.write('aiCustomPersona', persona);
  await phone.sync();
  const other = await desktop.paired('平板');
  await other.sync();
  const later = { ...changed, text: '给花浇水', updatedAt: 2 };
  phone.edit('tasks', [kept, later]);
  // This leaves no value at all, not an empty one. The merge puts an empty list or record in its
  // place, so what a phone had in common with the desktop reads as deleted.
  for (const key of ['tasks', 'aiCustomPersona']) desktop.store.remove(key);
  await desktop.restart();
  // The first turn brings the phone's change of `b`. The last one shows that the other phone,
  // which still had both tasks, has brought nothing back in between.
  for (const device of [phone, other, phone]) {
    device.port = desktop.port;
    await device.sync();
  }
  expect([both('tasks'), both('aiCustomPersona')]).toEqual([
    [[later], [later]],
    [{}, {}],
  ]);
});

describe('a phone that pulls without pushing first', () => {
  const task = { id: 'a', text: '交房租', updatedAt: 1 };

  const other = { id: 'b', text: '浇花', updatedAt: 1 };

  // The wire knows two forms of a list's base.
  test.each(['whole', 'as hashes', 'as hashes in its own order'])(
    'deletes again what was put back, its base sent %s',
    async (form) => {
      // Taken before it is replaced, since the reversed form still calls it. The plain form, as
      // hashes, leaves the phone as it is.
      const { baseOfList } = phone;
      if (form === 'whole') phone.baseOfList = async (list) => list;
      if (form === 'as hashes in its own order') phone.baseOfList = (list) => baseOfList([...list].reverse());
      phone.edit('tasks', [task, other]);
      await phone.sync();
      phone.edit('tasks', [other]);
      await phone.sync();
      desktop.store.write('tasks', [other, task] as never);
      // What is handed out here must count as common to both. Measured by the last push, which
      // lacks the task, it would pass for new on the desktop and come back after the phone deletes
      // it.
      await phone.pull('tasks');
      phone.edit('tasks', [other]);
      await phone.sync();
      expect(both('tasks')).toEqual([[other], [other]]);
    },
  );

  test('puts back what was deleted here', async () => {
    desktop.store.write('tasks', []);
    await phone.sync();
    phone.edit('tasks', [task]);
    await phone.sync();
    desktop.store.write('tasks', []);
    await phone.pull('tasks');
    // The phone has seen the empty list and adds the same record anew, so it must not be taken for
    // the one that was deleted here.
    phone.edit('tasks', [task]);
    await phone.sync();
    expect(both('tasks')).toEqual([[task], [task]]);
  });

  test('deletes nothing anew when neither answer reached it', async () => {
    phone.edit('tasks', [task]);
    await phone.sync();
    phone.edit('tasks', []);
    // With 'answer' the desktop carries out the push and just the reply is lost: the task is
    // deleted here, but the phone does not know it.
    phone.cut = (path) => (path === '/key/tasks' ? 'answer' : undefined);
    await expect(phone.sync()).rejects.toThrow('cut');
    desktop.store.write('tasks', [task] as never);
    await expect(phone.pull('tasks')).rejects.toThrow('cut');
    phone.cut = () => undefined;
    // The phone still sends its empty list against a base with the task. That deletion was carried
    // out once, so it must not hit the task that the desktop has put back since.
    await phone.sync();
    expect(both('tasks')).toEqual([[task], [task]]);
  });

  test('hears that all was removed here', async () => {
    desktop.store.write('tasks', [task] as never);
    await phone.sync();
    desktop.store.remove('tasks');
    // The answer for a removed key is an empty list and not nothing, so the phone gives up its own
    // and has none to bring back.
    await phone.pull('tasks');
    await phone.sync();
    expect(both('tasks')).toEqual([[], []]);
  });

  test('takes each later value, also when its clock is ahead', async () => {
    phone.hashesBases = true;
    phone.edit('budgets', { rent: 1 });
    await phone.sync();
    // The last value equals the first, so one that was handed out before must be taken again as a
    // later one.
    for (const rent of [2, 3, 2]) {
      desktop.store.write('budgets', { rent });
      await phone.pull('budgets');
      expect(both('budgets')).toEqual([{ rent }, { rent }]);
    }
  });

  test('hears of no deletion where the data file was damaged', async () => {
    phone.edit('tasks', [task]);
    await phone.sync();
    await desktop.restart(() => desktop.damage('tasks'));
    phone.port = desktop.port;
    // A value that cannot be read is answered with an error. An empty list instead would make the
    // phone drop its tasks.
    await expect(phone.pull('tasks')).rejects.toThrow('读取失败');
    // The push must bring the list back, not read its absence here as a deletion.
    await phone.sync();
    expect(both('tasks')).toEqual([[task], [task]]);
  });
});
